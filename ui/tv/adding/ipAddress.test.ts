import { expect, test } from 'vitest'
import { ipAddressHint, isValidIpAddress } from './ipAddress'

test.each([
  ['', null],
  ['192', 'IP addresses use dots between numbers (e.g., 192.168.1.100)'],
  ['192.168', 'Need 2 more numbers (IP addresses have 4 parts)'],
  ['192.168.1', 'Need 1 more number (IP addresses have 4 parts)'],
  ['192.168..1', 'Need 1 more number (IP addresses have 4 parts)'],
  ['192.168..1.5', 'Missing number between dots'],
  ['1.2.3.4.5', 'Too many parts - IP addresses have exactly 4 numbers'],
  ['192.168.1.256', '"256" is invalid - each number must be 0-255'],
  ['192.168.01.5', 'Remove leading zeros'],
  ['192.168.1.5a', 'Remove leading zeros'],
  ['192.168.x.5', 'IP addresses only contain numbers'],
])('the hint for the address "%s" is: %s', (text, hint) => {
  expect(ipAddressHint(text)).toBe(hint)
  expect(isValidIpAddress(text)).toBe(false)
})

test('a complete address gets no hint', () => {
  expect(ipAddressHint('192.168.1.0')).toBeNull()
  expect(isValidIpAddress('192.168.1.0')).toBe(true)
  expect(isValidIpAddress('+92.168.1.0')).toBe(false)
})

import { expect, test } from 'vitest'
import { rulesMetByNewEmail, rulesMetByNewPassword, isEmailAddress } from './credentialRules'

test.each([
  ['anna@home.example', true],
  ['anna@home', false],
  ['an na@home.example', false],
  ['anna@@home.example', false],
  ['anna@home.example ', false],
  ['', false],
])('"%s" is an email address: %s', (text, expected) => {
  expect(isEmailAddress(text)).toBe(expected)
})

test('a new email address must differ from the current one by more than upper and lower case', () => {
  const isReady = (email: string, confirmation: string) =>
    rulesMetByNewEmail(email, confirmation, 'Anna@home.example').isReady
  expect(isReady('anna@home.example', 'anna@home.example')).toBe(false)
  expect(isReady('ben@home.example', 'BEN@home.example')).toBe(true)
  expect(isReady('ben@home.example', 'ben@home.exampl')).toBe(false)
})

test.each<[string, string, string | null, boolean]>([
  ['sesame', 'sesame', null, true],
  ['sesam', 'sesam', null, false],
  ['sesame', 'Sesame', null, false],
  ['sesame', 'sesame', 'old secret', true],
  ['sesame', 'sesame', 'sesame', false],
  ['sesame', 'sesame', '', false],
])(
  'new password "%s", repeated as "%s", with the current password "%s", is accepted: %s',
  (password, confirmation, current, ready) => {
    expect(rulesMetByNewPassword(password, confirmation, current).isReady).toBe(ready)
  },
)

import { expect, it } from 'vitest'
import { normalizeArtModeStatusValue } from './artModeState'

it.each([
  [{ value: 'ON' }, 'on'],
  [{ status: 'off', mode: 'on' }, 'off'],
  [{ artmode: 'On' }, 'on'],
  [{ value: 1 as unknown as string }, null],
  [null, null],
])('reads the art mode of %j', (status, value) => {
  expect(normalizeArtModeStatusValue(status)).toBe(value)
})

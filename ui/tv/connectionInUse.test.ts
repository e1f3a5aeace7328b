// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { isConnectionInUse, withConnectionInUse } from './connectionInUse'

test('connections count as in use until the last of several tasks has ended, even if one fails', async () => {
  let finish = () => {}
  const long = withConnectionInUse(() => new Promise<void>((resolve) => (finish = resolve)))
  await expect(withConnectionInUse(() => Promise.reject(new Error('No')))).rejects.toThrow('No')
  expect(isConnectionInUse()).toBe(true)
  finish()
  await long
  expect(isConnectionInUse()).toBe(false)
})

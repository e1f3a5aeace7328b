/*
 * Checks that a late request resolves with an error instead of hanging. Plain Node serves as the
 * adapter, since it exits when its input ends.
 */
import { expect, test } from 'vitest'
import { AiApp } from './aiApp'

test('requests are answered with an error after the adapter has ended', async () => {
  const app = new AiApp(process.execPath)
  app.close()
  await app.ended
  expect(await app.request('tools/list')).toMatchObject({ error: { message: 'It has ended.' } })
})

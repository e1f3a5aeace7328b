/*
 * Tests the queue with runs and a restore that each pause for a turn of the event loop. All of
 * them write to one list, so its order shows what waited for what.
 */
import { expect, test } from 'vitest'
import { ScheduledRunQueue } from './scheduledRunQueue'

test('Runs follow each other, also after a failure, and the user’s connection returns once, after the last', async () => {
  const events: string[] = []
  const pause = () => new Promise((resolve) => setImmediate(resolve))
  const queue = new ScheduledRunQueue(async () => {
    await pause()
    events.push('restored')
  })
  const run = (name: string, fails = false) =>
    queue.withScheduleConnection(async () => {
      events.push(`${name} begins`)
      await pause()
      events.push(`${name} ends`)
      if (fails) throw new Error(name)
      return name
    })

  const results = Promise.allSettled([run('first', true), run('second')])
  await pause()
  const late = results.then(() => run('third'))
  expect((await results).map(({ status }) => status)).toEqual(['rejected', 'fulfilled'])
  await late
  // The caller has its result before the connection is returned; the second "restored" needs the
  // pauses below.
  expect(events.at(-1)).toBe('third ends')
  await pause()
  await pause()
  expect(events).toEqual([
    ...['first begins', 'first ends', 'second begins', 'second ends', 'restored'],
    ...['third begins', 'third ends', 'restored'],
  ])
})

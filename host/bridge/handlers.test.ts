import { expect, test } from 'vitest'
import { createTestHost } from '../testHost'
import { setupIpcHandlers } from './handlers'
import { withoutHandler, withoutStep } from './missing'
import { contractNames } from './registry'

test('Every member has a handler or stands on the list of those that lack one, never both', () => {
  const host = createTestHost()
  setupIpcHandlers(host)

  const unanswered = [...contractNames].filter((name) => !host.handlers.has(name))
  if (unanswered.length > 0) console.info(`Members without a handler:\n  ${unanswered.join('\n  ')}`)
  if (withoutStep.length > 0) {
    console.info(
      `Members without a step:\n  ${withoutStep.map(({ member, step }) => `${member}: ${step}`).join('\n  ')}`,
    )
  }

  expect(unanswered.sort()).toEqual([...withoutHandler].sort())
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { withoutHandler, withoutStep } from './missing'
import { contractNames } from './registry'
import { createAnsweringHost } from './testWindow'

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
})

test('Every member has a handler or stands on the list of those that lack one, never both', () => {
  const { handlers } = createAnsweringHost()
  const unanswered = [...contractNames].filter((name) => !handlers.has(name)).sort()
  const incomplete = withoutStep.map(({ member, step }) => `${member}: ${step}`)
  if (unanswered.length > 0) console.info(`Members without a handler:\n  ${unanswered.join('\n  ')}`)
  if (incomplete.length > 0) console.info(`Members without a step:\n  ${incomplete.join('\n  ')}`)
  expect(unanswered).toEqual([...withoutHandler].sort())
})

test('A member whose service doesn’t exist yet says so, with its name', async () => {
  const { handlers, ask } = createAnsweringHost()
  const open = withoutHandler[0]
  if (open) {
    await expect(ask(open)).rejects.toMatchObject({
      name: 'MemberUnavailableError',
      member: open,
      message: `This part of Orvella isn't available yet: ${open}`,
    })
  }
  await expect(ask('constructor')).rejects.toThrow('No handler for constructor')
  expect(handlers.callSynchronous('no.such', [])).toEqual({ ok: false, error: 'No handler for no.such' })
})

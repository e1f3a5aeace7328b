// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { UpdaterState, UpdateStatus } from '../../shared/bridge/updates'
import { openTestWindow } from '../testWindow'
import { UpdateSettings } from './UpdateSettings'

afterEach(cleanup)

const stateOf = (status: UpdateStatus, more: Partial<UpdaterState> = {}): UpdaterState => ({
  ...{ status, info: null, progress: 0, error: null, checkedAt: null, resolution: null },
  ...more,
})

async function open() {
  let answer = (_state: UpdaterState) => {}
  const opened = openTestWindow(<UpdateSettings />, {
    bridge: {
      updater: {
        getStatus: () => stateOf('idle'),
        check: () => new Promise<UpdaterState>((resolve) => (answer = resolve)),
        download: () => ({ ok: true }),
      },
      dialog: { message: () => ({ response: 1 }) },
    },
  })
  await act(async () => {})
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Check for Updates' })))
  return {
    callsTo: opened.callsTo,
    titles: () => opened.callsTo('dialog.message').map(([options]) => (options as { title: string }).title),
    pushes: (...states: UpdaterState[]) =>
      act(async () => states.forEach((state) => opened.fire('updater.onStatusChange', state))),
    answers: (state: UpdaterState) => act(async () => answer(state)),
  }
}

test.each<[string, (check: Awaited<ReturnType<typeof open>>) => Promise<void>]>([
  [
    'the events arrive before the answer',
    async ({ pushes, answers }) => {
      await pushes(stateOf('checking'))
      await pushes(stateOf('idle'))
      await answers(stateOf('idle'))
    },
  ],
  [
    'the answer arrives before the events',
    async ({ pushes, answers }) => {
      await answers(stateOf('idle'))
      await pushes(stateOf('checking'), stateOf('idle'))
    },
  ],
  [
    'the answer arrives while the check is still running',
    async ({ pushes, answers }) => {
      await pushes(stateOf('checking'))
      await answers(stateOf('checking'))
      await pushes(stateOf('idle'))
    },
  ],
])('"up to date" is shown only once: %s', async (_, hear) => {
  const check = await open()
  expect(check.titles()).toEqual([])
  await hear(check)
  expect(check.titles()).toEqual(["You're up to date!"])
})

test('an update is offered once, even if the event about it arrives before the answer', async () => {
  const { pushes, answers, titles, callsTo } = await open()
  const available = stateOf('available', { info: { version: '1.0.81' } })
  await pushes(stateOf('checking'))
  await pushes(available)
  await answers(available)
  expect(titles()).toEqual(['Update Available'])
  expect(callsTo('updater.download')).toHaveLength(1)
})

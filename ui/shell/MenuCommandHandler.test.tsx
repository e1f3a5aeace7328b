// @vitest-environment jsdom
import { act, cleanup } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import type { UpdaterState } from '../../shared/bridge/updates'
import { MenuCommandHandler } from './MenuCommandHandler'
import { openTestWindow } from '../testWindow'

let told: MockInstance<typeof toast.error>
beforeEach(() => {
  // Replaces the real toast, so that nothing is shown and the texts can be read from the recorded
  // calls.
  told = vi.spyOn(toast, 'error').mockReturnValue('')
})
// Restoring the mocks also brings back the `hidden` getter that one test replaces on the
// prototype. Otherwise the document would stay hidden for later tests.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * Mounts the handler on a bridge whose update check answers with `state`, so each test names only
 * the fields that matter to it.
 */
function open({
  state = {},
  isStoreBuild = false,
}: { state?: Partial<UpdaterState>; isStoreBuild?: boolean } = {}) {
  const opened = openTestWindow(<MenuCommandHandler />, {
    bridge: {
      isStoreBuild,
      updater: { check: () => state as UpdaterState },
      dialog: { message: () => ({ response: 0 }) },
    },
  })
  return {
    ...opened,
    // Fires the event that the host sends for a menu command. The async `act` lets the handler's
    // promises and renders settle before the test looks at the result.
    choose: (command: 'onOpenSettings' | 'onLogOut' | 'onCheckForUpdates') =>
      act(async () => opened.fire(`menu.${command}`)),
  }
}

test('the menu opens the settings; "Log Out" opens the sign-in if nobody is signed in', async () => {
  const { choose, place } = open()
  await choose('onOpenSettings')
  expect(place().path).toBe('/settings')
  await choose('onLogOut')
  expect(place().path).toBe('/auth')
})

// The columns are the case, the updater's answer, the expected message box and the expected error
// toast. A null means that none may appear, so a download under way must stay silent.
test.each<[string, Partial<UpdaterState>, string | null, string | null]>([
  ['nothing new', { status: 'idle' }, "You're up to date!", null],
  ['a new version', { status: 'available', info: { version: '2.0.0' } }, 'Orvella 2.0.0 is available', null],
  ['a failure', { status: 'error', error: 'The feed is closed' }, null, 'The feed is closed'],
  [
    'a build without updates',
    { status: 'unsupported' },
    null,
    'Auto-updater is not available for this build',
  ],
  ['a download under way', { status: 'downloading' }, null, null],
])('a check that finds %s', async (_, state, message, error) => {
  const { choose, callsTo } = open({ state })
  await choose('onCheckForUpdates')
  // Compares the whole list of calls, so an extra message box fails the test too.
  expect(callsTo('dialog.message').map(([options]) => options)).toEqual(
    message ? [expect.objectContaining({ message })] : [],
  )
  expect(told.mock.calls.map(([text]) => text)).toEqual(error ? [error] : [])
})

test('while the window is closed, a message box says why a check has failed, and nothing repeats it later', async () => {
  // `document` inherits `hidden` from the prototype, so the getter is replaced there.
  vi.spyOn(Document.prototype, 'hidden', 'get').mockReturnValue(true)
  const { choose, callsTo } = open({ state: { status: 'error', error: 'The feed is closed' } })
  await choose('onCheckForUpdates')
  expect(callsTo('dialog.message')).toMatchObject([
    [{ message: 'The feed is closed', attachToWindow: false }],
  ])
  expect(told).not.toHaveBeenCalled()
})

test('a store build doesn’t check for updates, because its store does', async () => {
  const { choose, callsTo } = open({ isStoreBuild: true })
  await choose('onCheckForUpdates')
  expect(callsTo('updater.check')).toHaveLength(0)
})

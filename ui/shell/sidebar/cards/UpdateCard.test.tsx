// @vitest-environment jsdom
import { act, cleanup } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import type { UpdaterState, UpdateStatus } from '../../../../shared/bridge/application'
import { openTestWindow } from '../../../testWindow'
import { UpdateCard } from './UpdateCard'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const reason = 'There is no room left on the disk.'
const stateOf = (status: UpdateStatus): UpdaterState => ({
  ...{ status, info: null, progress: 0, checkedAt: null, resolution: null },
  error: status === 'error' ? reason : null,
})

test.each<[string, UpdateStatus[], string[]]>([
  ['if an installation fails, the user sees why', ['ready', 'installing', 'error'], [reason]],
  ['if a download fails, the user sees why', ['downloading', 'error'], [reason]],
  ['if an automatic check fails, the user sees nothing', ['ready', 'checking', 'error'], []],
])('%s', async (_, statuses, expected) => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const { fire } = openTestWindow(<UpdateCard />, {
    bridge: { updater: { getStatus: () => stateOf('idle') } },
  })
  // Sends all events at once, as to a window that was busy.
  await act(async () => statuses.forEach((status) => fire('updater.onStatusChange', stateOf(status))))
  expect(told.mock.calls.map(([text]) => text)).toEqual(expected)
})

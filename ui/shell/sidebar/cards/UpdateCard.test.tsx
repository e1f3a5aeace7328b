// @vitest-environment jsdom
import { act, cleanup } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import type { UpdaterState, UpdateStatus } from '../../../../shared/bridge/application'
import { openTestWindow } from '../../../window/testWindow'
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
  ['an update that was asked for and fails says why', ['ready', 'installing', 'error'], [reason]],
  ['so does its download', ['downloading', 'error'], [reason]],
  ['a check that nobody asked for fails quietly', ['ready', 'checking', 'error'], []],
])('%s', async (_, statuses, expected) => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const { fire } = openTestWindow(<UpdateCard />, {
    bridge: { updater: { getStatus: () => stateOf('idle') } },
  })
  // All in one go, as they come when the window is busy.
  await act(async () => statuses.forEach((status) => fire('updater.onStatusChange', stateOf(status))))
  expect(told.mock.calls.map(([text]) => text)).toEqual(expected)
})

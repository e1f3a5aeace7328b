// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import { photosAreBeingSaved } from '../../shared/bridge/library'
import { openTestWindow } from '../window/testWindow'
import { StorageSettings } from './StorageSettings'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test.each([
  [photosAreBeingSaved, photosAreBeingSaved],
  ['EACCES: permission denied, mkdir', 'Failed to select folder'],
])('when the library stays because of "%s", its user reads "%s"', async (reason, text) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const { store } = openTestWindow(<StorageSettings firstCacheSize={0} />, {
    prepare: (store) => {
      store.getActions().imageProcessing.setSaveLocallyEnabled(true)
      store.getActions().saveFolderPath.set('/old')
    },
    bridge: {
      file: { selectFolder: () => '/new' },
      library: { inspectFolder: () => ({ exists: true, hasLibrary: false, collectionCount: 0 }) },
      dialog: { confirm: () => true },
      settings: {
        updateLibraryPreferences: () => {
          throw new Error(reason)
        },
      },
    },
  })
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Select Folder' })))
  expect(told.mock.calls).toEqual([[text]])
  expect(store.getState().saveFolderPath.value).toBe('/old')
})

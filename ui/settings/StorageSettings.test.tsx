// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import {
  PHOTOS_BEING_SAVED_MESSAGE,
  type CollectionState,
  type CollectionSummary,
  type LocalArtifact,
} from '../../shared/bridge/library'
import { codedError } from '../../shared/errorCodes'
import type { AppSettings } from '../../shared/bridge/settings'
import { openTestWindow } from '../testWindow'
import { StorageSettings } from './StorageSettings'

const trips = { id: 'trips', collectionId: 'trips', name: 'Trips', type: 'local', isLocalOnly: true }

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test.each([
  [codedError('PHOTOS_BEING_SAVED', PHOTOS_BEING_SAVED_MESSAGE), PHOTOS_BEING_SAVED_MESSAGE],
  [new Error('EACCES: permission denied, mkdir'), 'Failed to select folder'],
])('if changing the library folder fails with "%s", the user reads "%s"', async (failure, text) => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const { store } = openTestWindow(<StorageSettings initialCacheSize={0} />, {
    prepare: (store) => {
      store.getActions().saveLocallyEnabled.set(true)
      store.getActions().saveFolderPath.set('/old')
    },
    bridge: {
      file: { selectFolder: () => '/new' },
      library: { inspectFolder: () => ({ exists: true, hasLibrary: false, collectionCount: 0 }) },
      dialog: { confirm: () => true },
      settings: {
        updateLibraryPreferences: () => {
          throw failure
        },
      },
    },
  })
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Select Folder' })))
  expect(told.mock.calls).toEqual([[text]])
  expect(store.getState().saveFolderPath.value).toBe('/old')
})

test('the thumbnail cache isn’t said to be cleared if its files couldn’t be deleted', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  openTestWindow(<StorageSettings initialCacheSize={5000} />, {
    prepare: (store) => store.getActions().saveLocallyEnabled.set(true),
    bridge: { tvArt: { clearThumbnailCache: () => false } },
  })
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Clear Cache' })))
  expect(told.mock.calls).toEqual([['Failed to clear cache']])
})

test('the settings say that the library is moving, also after the user has looked at another screen', async () => {
  let finish = (_settings: AppSettings) => {}
  const moved = new Promise<AppSettings>((resolve) => (finish = resolve))
  const { store, callsTo } = openTestWindow(<StorageSettings initialCacheSize={0} />, {
    prepare: (store) => store.getActions().saveFolderPath.set('/old'),
    bridge: {
      file: { selectFolder: () => '/new' },
      library: { inspectFolder: () => ({ exists: true, hasLibrary: false, collectionCount: 0 }) },
      dialog: { confirm: () => true },
      settings: { updateLibraryPreferences: () => moved },
    },
  })
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Select Folder' })))
  cleanup()
  render(
    <StoreProvider store={store}>
      <StorageSettings initialCacheSize={0} />
    </StoreProvider>,
  )
  expect(screen.getByText(/Moving your library to: .new/)).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Moving...' }))
  expect(callsTo('file.selectFolder')).toHaveLength(1)
  expect(callsTo('window.setBusy')).toEqual([[true]])
  await act(async () => finish({ library: { saveFolderPath: '/new' } } as AppSettings))
  expect(screen.getByText(/Saving to: .new/)).toBeTruthy()
  expect(callsTo('window.setBusy')).toEqual([[true], [false]])
})

test('after a change of the library folder, the window shows the files in the new folder', async () => {
  const libraryIn = (folder: string) => {
    const photo = { assetId: 'a', sourceKind: 'local', localPath: `${folder}/photo.jpg` } as LocalArtifact
    return { ...trips, localArtifacts: [photo] } as unknown as CollectionSummary & CollectionState
  }
  let folder = '/old'
  const { store } = openTestWindow(<StorageSettings initialCacheSize={0} />, {
    prepare: ({ getActions }) => {
      getActions().auth.setResolvedSession(true)
      getActions().saveFolderPath.set(folder)
    },
    bridge: {
      file: { selectFolder: () => '/new' },
      library: { inspectFolder: () => ({ exists: true, hasLibrary: false, collectionCount: 0 }) },
      dialog: { confirm: () => true },
      settings: {
        updateLibraryPreferences({ saveFolderPath }) {
          folder = saveFolderPath!
          return { library: { saveFolderPath } } as AppSettings
        },
      },
      collections: {
        getSummaries: () => [libraryIn(folder)],
        getDesktopStates: () => ({ trips: libraryIn(folder) }),
      },
    },
  })
  const shown = () => store.getState().userCollections.collections[0]?.localArtifacts[0]?.localPath
  await store.getActions().userCollections.loadUserCollections()
  expect(shown()).toBe('/old/photo.jpg')
  fireEvent.click(screen.getByRole('button', { name: 'Select Folder' }))
  await waitFor(() => expect(shown()).toBe('/new/photo.jpg'))
})

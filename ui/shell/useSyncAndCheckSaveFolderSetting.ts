import { useEffect, useState } from 'react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { sandboxDataFolder, isSameOrInsideFolder } from '../window/sandboxFolders'
import { useStore, useStoreActions, useStoreState } from '../appStore'

/**
 * Makes the window and the host use the same save folder. If they have different ones, the host's folder is used.
 * Returns "missing" if no folder is chosen, and "out of reach" if it is in the store build's own data folder, where
 * users wouldn't find their pictures. Returns "fine" until the host has answered.
 */
export function useSyncAndCheckSaveFolderSetting(): 'fine' | 'missing' | 'out of reach' {
  const folder = useStoreState((state) => state.saveFolderPath.value)
  const setFolder = useStoreActions((actions) => actions.saveFolderPath.set)
  const { getState } = useStore()
  const [isRead, setRead] = useState(!hostBridge)
  const [downloads, setDownloads] = useState('')

  useEffect(() => {
    if (!hostBridge) return
    let isCurrent = true
    hostBridge.settings.get().then(
      ({ library }) => {
        if (!isCurrent) return
        const own = getState().saveFolderPath.value
        if (library.saveFolderPath) setFolder(library.saveFolderPath)
        else if (own) storeFolder(own, 'Failed to persist save folder preference:')
        setRead(true)
      },
      (error: unknown) => console.error('Failed to load persisted library settings:', error),
    )
    if (hostBridge.isStoreBuild) {
      hostBridge.file.getDownloadsPath().then(
        (path) => isCurrent && setDownloads(path),
        (error: unknown) => console.error('Failed to read default downloads path:', error),
      )
    }
    return () => {
      isCurrent = false
    }
  }, [getState, setFolder])

  const isInDataFolder = isRead && isSameOrInsideFolder(folder, sandboxDataFolder(downloads))
  useEffect(() => {
    if (!isInDataFolder) return
    setFolder(null)
    storeFolder(null, 'Failed to clear invalid save folder preference:')
    toast.error('Your save location was reset. Please choose a folder for your images.')
  }, [isInDataFolder, setFolder])

  if (isInDataFolder) return 'out of reach'
  return isRead && !folder?.trim() ? 'missing' : 'fine'
}

function storeFolder(saveFolderPath: string | null, failure: string) {
  hostBridge.settings
    .updateLibraryPreferences({ saveFolderPath })
    .catch((error: unknown) => console.error(failure, error))
}

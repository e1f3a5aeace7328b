import { useEffect, useState } from 'react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { sandboxDataFolderOrEmpty, isSameOrInsideFolder } from '../window/sandboxFolders'
import { useStoreActions, useStoreState } from '../appStore'

/**
 * Reads the save folder from the host and checks it. If the folder is inside the data folder of a build for app stores,
 * users wouldn't find their pictures. In this case, clears the setting, asks the user to choose another folder, and
 * returns "cleared". Returns "fine" until the host has answered.
 */
export function useClearSaveFolderIfHidden(): 'fine' | 'not chosen' | 'cleared' {
  const folder = useStoreState((state) => state.saveFolderPath.value)
  const setFolder = useStoreActions((actions) => actions.saveFolderPath.set)
  const [isRead, setRead] = useState(false)
  const [downloads, setDownloads] = useState('')

  useEffect(() => {
    let isCurrent = true
    hostBridge.settings.get().then(
      ({ library }) => {
        if (!isCurrent) return
        if (library.saveFolderPath) setFolder(library.saveFolderPath)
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
  }, [setFolder])

  const isInDataFolder = isRead && isSameOrInsideFolder(folder, sandboxDataFolderOrEmpty(downloads))
  useEffect(() => {
    if (!isInDataFolder) return
    setFolder(null)
    hostBridge.settings
      .updateLibraryPreferences({ saveFolderPath: null })
      .catch((error: unknown) => console.error('Failed to clear invalid save folder preference:', error))
    toast.error('Your save location was reset. Please choose a folder for your images.')
  }, [isInDataFolder, setFolder])

  if (isInDataFolder) return 'cleared'
  return isRead && !folder?.trim() ? 'not chosen' : 'fine'
}

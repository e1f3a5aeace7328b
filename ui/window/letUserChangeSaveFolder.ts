import { hasCode } from '../../shared/errorCodes'
import { hostBridge } from '../bridge'
import { fixableReasonOr } from './toUserMessage'
import { withPageKeptOpen } from './withPageKeptOpen'

/**
 * Lets the user choose another save folder. If the user agrees, the library moves there. If other computers use the
 * library, it is copied instead of moved. If the new folder already has a library, Orvella copies the collections into
 * that library and uses it from then on. If the old library can't be opened, the user can begin a new one. Returns the
 * new folder, or null if the user cancels. Calls `onMoving` with the new folder when the library begins to move or to
 * be copied, and with null when this has ended.
 */
export async function letUserChangeSaveFolder(
  currentFolder: string | null,
  onMoving: (to: string | null) => void,
): Promise<string | null> {
  // A NAS may take seconds to answer, so it is asked while the user chooses a folder.
  const askedForOthers = hostBridge.library.hasOtherComputers().catch(() => false)
  const folder = await hostBridge.file.selectFolder()
  if (!folder) return null
  if (!currentFolder || folder === currentFolder) return changeSaveFolder(folder, false)
  const collections = await countCollections(folder)
  const hasLibrary = collections !== null
  const ask = async () => {
    if (hasLibrary) return askToAdopt(collections)
    return (await askedForOthers) ? askToCopy() : askToMove()
  }
  if (!(await ask())) return null
  try {
    onMoving(folder)
    return await withPageKeptOpen(async () => {
      if (hasLibrary) await hostBridge.library.copyCollectionsTo(folder).catch(rethrowIfFixable)
      return changeSaveFolder(folder, !hasLibrary)
    }).finally(() => onMoving(null))
  } catch (error) {
    if (!hasCode(error, 'LIBRARY_AWAY')) throw error
    return (await askToBeginNew()) ? changeSaveFolder(folder, false) : null
  }
}

async function changeSaveFolder(saveFolderPath: string, moveExistingLibrary: boolean): Promise<string> {
  const { library } = await hostBridge.settings.updateLibraryPreferences({
    saveFolderPath,
    moveExistingLibrary,
  })
  return library.saveFolderPath || saveFolderPath
}

/**
 * Only logs errors that the user can't solve, because the new folder's library works even without the copied
 * collections.
 */
function rethrowIfFixable(error: unknown): void {
  if (fixableReasonOr(error, '')) throw error
  console.error('Failed to copy the collections to the other library:', error)
}

/** The number of collections in a folder's library. Null if there is no library or the folder can't be read. */
async function countCollections(folder: string): Promise<number | null> {
  try {
    const { hasLibrary, collectionCount } = await hostBridge.library.inspectFolder(folder)
    return hasLibrary ? collectionCount : null
  } catch {
    return null
  }
}

const askToAdopt = (count: number) =>
  hostBridge.dialog.confirm({
    title: 'Use Existing Library',
    message: 'This folder already has an Orvella library.',
    detail: `${count} ${count === 1 ? 'collection' : 'collections'} found at the new location. Switching will use that library — your current save folder will be left untouched.`,
    buttons: ['Cancel', 'Use Existing Library'],
    defaultId: 1,
    cancelId: 0,
    type: 'question',
  })

const askToBeginNew = () =>
  hostBridge.dialog.confirm({
    title: 'Library Not Available',
    message: "Your library can't be moved, because Orvella can't open its folder.",
    detail:
      'If it is on a drive, connect the drive and try again. You can also begin a new library in the new save folder. The old one then stays where it is.',
    buttons: ['Cancel', 'Begin New Library'],
    defaultId: 0,
    cancelId: 0,
    type: 'question',
  })

const askToMove = () =>
  hostBridge.dialog.confirm({
    title: 'Move Collection Library',
    message: 'Move your Collections library to the new save folder?',
    detail:
      'Orvella stores managed collections in a Collections folder inside your chosen save location. If you continue, the existing Collections folder will move to the new location.',
    buttons: ['Keep Current Folder', 'Move Library'],
    defaultId: 1,
    cancelId: 0,
    type: 'question',
  })

const askToCopy = () =>
  hostBridge.dialog.confirm({
    title: 'Copy Collection Library',
    message: 'Copy your Collections library to the new save folder?',
    detail:
      'Other computers may use this library too, so it also stays where it is. If you want to keep sharing your collections, choose the new folder on the other computers as well.',
    buttons: ['Keep Current Folder', 'Copy Library'],
    defaultId: 1,
    cancelId: 0,
    type: 'question',
  })

import { hostBridge } from '../bridge'

/** Lets the user choose another save folder. Returns the new one, or null if the user cancels. */
export async function chooseSaveFolder(
  current: string | null,
  /** Whether the user may switch to a library that already exists in the chosen folder. */
  { mayAdoptLibrary }: { mayAdoptLibrary: boolean },
): Promise<string | null> {
  const folder = await hostBridge.file.selectFolder()
  if (!folder) return null
  let moveExistingLibrary = false
  if (current && folder !== current) {
    const collections = mayAdoptLibrary ? await countCollections(folder) : null
    moveExistingLibrary = collections === null
    if (!(await (collections === null ? askToMove() : askToAdopt(collections)))) return null
  }
  const { library } = await hostBridge.settings.updateLibraryPreferences({
    saveFolderPath: folder,
    moveExistingLibrary,
  })
  return library.saveFolderPath || folder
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

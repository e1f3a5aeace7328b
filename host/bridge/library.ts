import type { Host } from '../host'
import type { Handlers } from './registry'

export const libraryHandlers = ({ library, sentFilesOfComputers }: Host): Handlers => ({
  'library.requestAccess': () => library.requestAccess(),
  'library.inspectFolder': (_context, folderPath) => library.inspectLibraryFolder(folderPath),
  'library.hasOtherComputers': () => sentFilesOfComputers.hasOthers(),
  'library.copyCollectionsTo': (_context, folderPath) => library.copyCollectionsTo(folderPath),
})

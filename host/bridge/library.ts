import type { Host } from '../host'
import type { Handlers } from './registry'

export const libraryHandlers = ({ library }: Host): Handlers => ({
  'library.requestAccess': () => library.requestAccess(),
  'library.inspectFolder': (_context, folderPath) => library.inspectLibraryFolder(folderPath),
  'library.hasOtherComputers': () => library.hasOtherComputers(),
  'library.copyCollectionsTo': (_context, folderPath) => library.copyCollectionsTo(folderPath),
})

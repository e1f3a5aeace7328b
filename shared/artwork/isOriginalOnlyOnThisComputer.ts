import { isCollageRecipe, isPortableCollageRecipe } from '../collageLayouts'
import { hasOnlineOriginal } from './artworkReaders'
import { originalFromRecord, type ArtworkRecord } from './artworkRecords'

/**
 * Whether only this computer has the original from which a library file was made. False for a picture from a catalogue,
 * and for a collage of catalogue pictures: the user's other computers can make the same file.
 */
export const isOriginalOnlyOnThisComputer = ({ sourceKind, recipe, ...file }: ArtworkRecord): boolean =>
  sourceKind !== 'remote' &&
  (isCollageRecipe(recipe)
    ? !isPortableCollageRecipe(recipe)
    : !hasOnlineOriginal({ original: originalFromRecord(file) }))

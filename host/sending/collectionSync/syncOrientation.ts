import type { Artwork } from '../../../shared/artwork'
import { largestNonThumbnailUrlOf } from '../../../shared/artwork/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import type { TvArtItem } from '../../../shared/bridge/tv'
import type { OrientationMode } from '../../../shared/frameMatting'
import type { Host } from '../../host'
import { hasOtherOrientation } from '../duplicateFinder'
import type { FileSyncItem, SyncItem } from './syncItems'

/**
 * Sets `needsReorient` for library files that have another orientation than the TV, so that new files are made for it.
 * Files whose mat or crop must stay aren't marked, nor are files that can't be read.
 */
export async function withFilesToReorientMarked(
  { pictures }: Pick<Host, 'pictures'>,
  items: readonly SyncItem[],
  orientation: OrientationMode,
): Promise<SyncItem[]> {
  const marked: SyncItem[] = []
  for (const item of items) {
    if (item.kind === 'download' || item.missingFile || isFramed(item, orientation)) {
      marked.push(item)
      continue
    }
    const mustTurn = await pictures.getUprightDimensions(item.artifact.localPath).then(
      ({ width, height }) => width > 0 && height > 0 && height > width !== (orientation === 'portrait'),
      (error: unknown) => {
        console.warn('[CollectionSync] Could not read the size of', item.artifact.localPath, error)
        return false
      },
    )
    // If the picture must be turned, a new file is made for the TV. The stored hash is removed, because it doesn't fit
    // the new file.
    marked.push(mustTurn ? { ...item, needsReorient: true, fileHash: null } : item)
  }
  return marked
}

/**
 * True if the TV was turned after it had got this picture, and the picture can be made again for the new orientation.
 */
export function hasWrongOrientationAndCanBeRemade(
  item: SyncItem,
  piece: TvArtItem,
  orientation: OrientationMode,
): boolean {
  const isMadeToFit =
    item.kind === 'file'
      ? Boolean(item.needsReorient)
      : isCollageRecipe(item.sourceImage.recipe) ||
        !withoutUnfittingFraming(item.sourceImage, orientation).recipe
  const panel = orientation === 'portrait' ? { width: 9, height: 16 } : { width: 16, height: 9 }
  return isMadeToFit && hasOtherOrientation(piece, panel)
}

/**
 * Removes a crop, mat or background that was made for the other orientation. The picture is then cropped automatically
 * for this TV. Collages keep their recipe: their photos are arranged for this TV.
 */
export function withoutUnfittingFraming(row: Artwork, orientation: OrientationMode): Artwork {
  const { recipe } = row
  const isFitting = !recipe || isCollageRecipe(recipe) || recipe.orientationMode === orientation
  return isFitting ? row : { ...row, recipe: null }
}

/**
 * True if the file must keep its orientation, because it has a mat or a crop. False for a collage with a recipe, because
 * its photos can be arranged for the other orientation. A crop for the other orientation doesn't count if the original
 * picture can be downloaded and cropped again. A mat doesn't count if it is known where the picture is inside it.
 */
function isFramed({ artifact, accountRow: row }: FileSyncItem, orientation: OrientationMode): boolean {
  const { recipe, processingMode, pictureArea } = artifact
  // The picture can be cut out of its mat or background, and fitted to this TV.
  if (pictureArea || isCollageRecipe(recipe)) return false
  if (processingMode === 'custom-mat' || processingMode === 'collage') return true
  if (row && largestNonThumbnailUrlOf(row) && withoutUnfittingFraming(row, orientation) !== row) return false
  return Boolean(recipe || row?.recipe)
}

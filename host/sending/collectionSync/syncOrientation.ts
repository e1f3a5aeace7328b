import type { Artwork } from '../../../shared/artwork'
import { largestNonThumbnailUrlOf } from '../../../shared/artwork/artworkReaders'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import type { TvArtItem } from '../../../shared/bridge/tv'
import { getTargetDimensions, type OrientationMode } from '../../../shared/frameMatting'
import type { Host } from '../../host'
import { canPanelShowFileAsIs } from '../../images/canPanelShowFileAsIs'
import { hasOtherOrientation } from '../duplicateFinder'
import type { FileSyncItem, SyncItem } from './syncItems'

/**
 * Sets `needsNewFile` for library files that the TV's panel can't show as they are. These are files for the other
 * orientation, and photos that an AI app has added: they can have any shape and any format. Files whose mat or crop must
 * stay aren't marked.
 */
export async function withUnfittingFilesMarked(
  { images }: Pick<Host, 'images'>,
  items: readonly SyncItem[],
  orientation: OrientationMode,
): Promise<SyncItem[]> {
  const panel = getTargetDimensions(orientation)
  const marked: SyncItem[] = []
  for (const item of items) {
    const isFitting =
      item.kind === 'download' ||
      item.missingFile ||
      isFramed(item, orientation) ||
      (await canPanelShowFileAsIs(images, item.artifact.localPath, panel))
    // The stored hash is removed, because it doesn't fit the new file.
    marked.push(isFitting ? item : { ...item, needsNewFile: true, fileHash: null })
  }
  return marked
}

/**
 * True if the TV was turned after it had got this picture, and the library has a version for the new orientation, or one
 * can be made.
 */
export function hasWrongOrientationAndCanBeRemade(
  item: SyncItem,
  piece: TvArtItem,
  orientation: OrientationMode,
): boolean {
  const mustStay =
    item.kind === 'file' && !item.versionPath && (item.missingFile || isFramed(item, orientation))
  const panel = orientation === 'portrait' ? { width: 9, height: 16 } : { width: 16, height: 9 }
  return !mustStay && hasOtherOrientation(piece, panel)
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

import type { TvArtItem } from '../../../shared/bridge/tv'
import { getTargetDimensions, type OrientationMode } from '../../../shared/frameMatting'
import type { Host } from '../../host'
import { canPanelShowFileAsIs } from '../../images/canPanelShowFileAsIs'
import { hasFixedMat } from '../../images/tvFiles'
import { hasOtherOrientation } from '../duplicateFinder'
import type { SyncItem } from './syncItems'

/**
 * Sets `needsNewFile` for library files that the TV's panel can't show as they are. These are files for the other
 * orientation, and photos that an AI app has added: they can have any shape and any format. Files whose mat can't be
 * removed aren't marked, because a new file would cut off parts of the mat.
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
      hasFixedMat(item.artifact) ||
      (await canPanelShowFileAsIs(images, item.artifact.localPath, panel))
    // The stored hash is removed, because it doesn't fit the new file.
    marked.push(isFitting ? item : { ...item, needsNewFile: true, fileHash: null })
  }
  return marked
}

/**
 * True if the TV was turned after it had got this picture, and the library has a version for the new orientation, or
 * one can be made.
 */
export function hasWrongOrientationAndCanBeRemade(
  item: SyncItem,
  piece: TvArtItem,
  orientation: OrientationMode,
): boolean {
  const mustStay =
    item.kind === 'file' && !item.versionPath && (item.missingFile || hasFixedMat(item.artifact))
  const panel = orientation === 'portrait' ? { width: 9, height: 16 } : { width: 16, height: 9 }
  return !mustStay && hasOtherOrientation(piece, panel)
}

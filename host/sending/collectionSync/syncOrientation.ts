import type { OrientationMode } from '../../../shared/frameMatting'
import type { Host } from '../../host'
import type { LocalSyncItem, SyncItem } from './collectionSyncItems'

/** Files that lie the other way round than the TV hangs are fitted anew. */
export async function withOrientation(
  { pictures }: Pick<Host, 'pictures'>,
  items: readonly SyncItem[],
  orientation: OrientationMode,
): Promise<SyncItem[]> {
  const fitted: SyncItem[] = []
  for (const item of items) {
    if (item.sourceKind === 'remote' || item.missingFile || isFramed(item)) {
      fitted.push(item)
      continue
    }
    const liesOtherwise = await pictures.getImageDimensions(item.artifact.localPath).then(
      ({ width, height }) => width > 0 && height > 0 && height > width !== (orientation === 'portrait'),
      (error: unknown) => {
        console.warn('[CollectionSync] Could not read the size of', item.artifact.localPath, error)
        return false
      },
    )
    // The hash on record isn't that of what will be sent.
    fitted.push(liesOtherwise ? { ...item, needsReorient: true, fileHash: null } : item)
  }
  return fitted
}

/** Somebody has chosen its orientation, or it holds a mat that would be cut through. */
const isFramed = ({ artifact: { recipe, processingMode }, mirroredRow }: LocalSyncItem): boolean =>
  Boolean(recipe || mirroredRow?.recipe) || processingMode === 'custom-mat' || processingMode === 'collage'

import type { Artwork } from '../../../shared/artwork'
import type { ContextMenuItem } from '../../../shared/bridge/dialogs'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import type { ArtGridProps } from './ArtGrid'

type Entry = [id: string, label: string, isOffered: unknown]

/**
 * The context menu for one picture, or for all selected pictures. It offers "Show in Folder", and the actions for which
 * the grid has callbacks.
 */
export function gridMenuItems(
  targets: readonly Artwork[],
  offered: Partial<ArtGridProps>,
): ContextMenuItem[] {
  const count = targets.length
  const [image] = targets
  if (!image) return []
  const { removeLabel = 'Remove from Collection' } = offered
  const collage = isCollageRecipe(image.recipe) ? image.recipe.collage : null
  const forOne: Entry[] = [
    ['preview', 'Preview', offered.onPreview],
    ['send-to', 'Send to…', offered.onSendToTV],
    ['download', 'Download', offered.onDownload],
    ['add-to-collection', 'Add to Collection…', offered.onAddToCollection],
    ['create-collage', 'Create Polyptych…', !collage && offered.onBatchCreateCollage],
    ['edit-collage', collage?.span ? 'Edit Polyptych…' : 'Edit Collage…', collage && offered.onEditCollage],
    ['reveal', 'Show in Folder', image.localPath],
  ]
  const forMany: Entry[] = [
    ['send-to', 'Send to…', offered.onBatchSendToTV],
    ['download', `Download ${count} Images`, offered.onBatchDownload],
    ['add-to-collection', `Add ${count} Images to Collection…`, offered.onBatchAddToCollection],
    ['create-collage', `Create Collage from ${count} Images…`, offered.onBatchCreateCollage],
  ]
  const remove: Entry =
    count > 1
      ? ['remove', `Remove ${count} Images from Collection`, offered.onBatchRemove]
      : ['remove', removeLabel, offered.onRemove]

  const toItems = (entries: Entry[]) =>
    entries.filter(([, , isOffered]) => Boolean(isOffered)).map(([id, label]) => ({ id, label }))
  const items = toItems(count > 1 ? forMany : forOne)
  const removal = toItems([remove])
  return items.length > 0 && removal.length > 0
    ? [...items, { type: 'separator' }, ...removal]
    : [...items, ...removal]
}

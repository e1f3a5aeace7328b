import type { MouseEvent } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import type { ArtGridProps } from './ArtGrid'
import { gridMenuItems } from './gridMenu'

const plainClick = { shiftKey: false, metaKey: false, ctrlKey: false }

/**
 * Returns a function that opens the context menu after a right click on a picture, and runs the chosen action. If the
 * picture is selected, the menu is for all selected pictures. Otherwise, the picture becomes the only selected one.
 */
export function useOpenGridMenu(props: ArtGridProps) {
  return async (event: MouseEvent, image: Artwork): Promise<void> => {
    event.preventDefault()
    const { images, isSelected, onSelect } = props
    const isOneOfSelected = isSelected?.(image)
    if (!isOneOfSelected) onSelect?.(plainClick, image)
    const targets = isOneOfSelected ? images.filter(isSelected!) : [image]
    const items = gridMenuItems(targets, props)
    if (items.length === 0) return
    const chosen = await hostBridge.contextMenu.show(items).catch(() => null)
    runChosenAction(chosen, targets, image)
  }

  function runChosenAction(chosen: string | null, targets: Artwork[], image: Artwork) {
    const isOne = targets.length === 1
    const run = (one?: (image: Artwork) => void, many?: (images: Artwork[]) => void) =>
      isOne ? one?.(image) : many?.(targets)
    switch (chosen) {
      case 'preview':
        return props.onPreview?.(image)
      case 'send-to':
        return run(props.onSendToTV, props.onBatchSendToTV)
      case 'download':
        return run(props.onDownload, props.onBatchDownload)
      case 'add-to-collection':
        return run(props.onAddToCollection, props.onBatchAddToCollection)
      case 'create-collage':
        return props.onBatchCreateCollage?.(targets)
      case 'edit-collage':
        return props.onEditCollage?.(image)
      case 'remove':
        return run(props.onRemove, props.onBatchRemove)
      case 'reveal':
        return void hostBridge.shell.showItemInFolder(image.localPath!).catch(() => {})
    }
  }
}

import { useMemo, useState, type MouseEvent } from 'react'
import { FolderPlus } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../shared/artwork'
import { withSizedUrls } from '../../shared/artworkReaders'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { GridZoom } from '../parts/grid/GridZoom'
import { useImageSelection } from '../parts/grid/useImageSelection'
import { HeaderActionMenu } from '../parts/HeaderActionMenu'
import { CropAdjustModal } from '../send/framing/crop/CropAdjustModal'
import { ImageStaging } from '../send/importing/ImageStaging'
import type { StagingChoice } from '../send/importing/stagingChoice'
import { makeSavedImageRecord } from '../send/savedImageRecord'
import { useStoreActions } from '../window/store/appStore'
import { useGridZoom } from './grid/useGridZoom'
import { PreviewModal } from './preview/PreviewModal'

export interface ArtActionOptions {
  /** False where a picture's place in the user's own collections is of no interest. */
  showCollectionStatus?: boolean
  /** The selection stays after its pictures were added to a collection. */
  keepsSelection?: boolean
}

interface Picked {
  image: Artwork
  intent: 'download' | 'send'
  /** What the chooser has answered. */
  decision?: StagingChoice & { isAutomatic: boolean }
}

/**
 * What can be done with pictures on a screen of art: select, preview, save, send and collect them. A screen puts
 * `header` into its header, `grid` into its `ArtGrid`, and `dialogs` below it.
 */
export function useArtActions(images: readonly Artwork[], options: ArtActionOptions = {}) {
  const { showCollectionStatus = true, keepsSelection = false } = options
  const selection = useImageSelection<Artwork>()
  const { addImagesBulkThunk } = useStoreActions((actions) => actions.userCollections)
  const zoom = useGridZoom()
  const [picked, setPicked] = useState<Picked | null>(null)
  const [previewed, setPreviewed] = useState<Artwork | null>(null)
  const [collected, setCollected] = useState<Artwork | Artwork[] | null>(null)

  const { selectRange, toggleSelection, selectSingle, handleDragSelect, resetSelection } = selection
  const grid = useMemo(
    () => ({
      onSelect(event: MouseEvent, image: Artwork) {
        if (event.shiftKey) selectRange(image, images)
        else if (event.metaKey || event.ctrlKey) toggleSelection(image, images)
        else selectSingle(image, images)
      },
      onDragSelect: handleDragSelect,
      onResetSelection: resetSelection,
      onPreview: (image: Artwork) => setPreviewed(withSizedUrls(image)),
      onDownload: (image: Artwork) => setPicked({ image: withSizedUrls(image), intent: 'download' }),
      onSendToTV: (image: Artwork) => setPicked({ image: withSizedUrls(image), intent: 'send' }),
      onAddToCollection: (image: Artwork) => setCollected(withSizedUrls(image)),
      onBatchAddToCollection: (list: Artwork[]) => list.length && setCollected(list.map(withSizedUrls)),
    }),
    [images, selectRange, toggleSelection, selectSingle, handleDragSelect, resetSelection],
  )

  const decide = (isAutomatic: boolean) => (choice: StagingChoice) =>
    setPicked((current) => current && { ...current, decision: { ...choice, isAutomatic } })
  const { decision } = picked ?? {}
  const collection = decision?.addToCollection ? decision.collection : null
  const complete = async (savedPath: string | null, artwork: Artwork | null) => {
    setPicked(null)
    if (!savedPath || !collection || !picked) return
    const imagesArray = [makeSavedImageRecord(savedPath, artwork ?? picked.image)]
    try {
      await addImagesBulkThunk({ collectionId: collection.id, imagesArray })
      toast.success(`Saved to ${collection.name}`)
    } catch (error) {
      console.error('Failed to add the saved image to its collection:', error)
      toast.error(`Image saved, but couldn't be added to ${collection.name}`)
    }
  }

  const header = images.length > 0 && (
    <>
      {selection.selectedCount > 0 && (
        <HeaderActionMenu
          triggerMode="selection"
          count={selection.selectedCount}
          items={[
            {
              key: 'collect',
              label: 'Add to Collection',
              icon: <FolderPlus />,
              onClick: () => grid.onBatchAddToCollection(selection.getSelectedArray()),
            },
          ]}
        />
      )}
      <GridZoom {...zoom} />
    </>
  )

  const dialogs = (
    <>
      <PreviewModal
        isOpen={previewed !== null}
        image={previewed}
        onClose={() => setPreviewed(null)}
        onDownload={grid.onDownload}
        onSendToTV={grid.onSendToTV}
        onAddToCollection={grid.onAddToCollection}
      />
      <ImageStaging
        isOpen={picked !== null && !decision}
        actionIntent={picked?.intent}
        onSelectManual={decide(false)}
        onSelectAuto={decide(true)}
        onClose={() => setPicked(null)}
      />
      <CropAdjustModal
        isOpen={decision !== undefined}
        image={picked?.image ?? null}
        autoCrop={decision?.isAutomatic}
        sendToTv={decision?.sendToTv}
        tv={decision?.tv}
        saveToCollection={collection !== null}
        onClose={() => setPicked(null)}
        onComplete={(savedPath, artwork) => void complete(savedPath, artwork)}
      />
      <AddToCollectionModal
        isOpen={collected !== null}
        imageData={collected}
        onClose={() => setCollected(null)}
        onSuccess={() => Array.isArray(collected) && !keepsSelection && resetSelection()}
      />
    </>
  )

  return {
    selection,
    header,
    grid: { ...grid, isSelected: selection.isSelected, showCollectionStatus },
    dialogs,
  }
}

import { useMemo, useState } from 'react'
import { Download, FolderPlus, LayoutGrid } from 'lucide-react'
import type { Artwork } from '../../shared/artwork'
import { withSizedUrls } from '../../shared/artworkReaders'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { GridZoom } from '../parts/grid/GridZoom'
import { idOf } from '../parts/grid/selection'
import { useImageSelection } from '../parts/grid/useImageSelection'
import { HeaderActionMenu } from '../parts/HeaderActionMenu'
import { useSendTo } from '../send/sendTo/useSendTo'
import { useStoreState } from '../window/store/appStore'
import type { Modifiers } from './grid/ArtGrid'
import { useGridZoom } from './grid/useGridZoom'
import { PreviewModal } from './preview/PreviewModal'
import { useManyPictures } from './useManyPictures'
import { useOnePicture } from './useOnePicture'

export interface ArtActionOptions {
  /** False where it doesn't matter which of the user's collections have a picture. */
  showCollectionStatus?: boolean
  /** Pictures that were added to a collection stay selected. */
  keepsSelection?: boolean
}

/**
 * What can be done with pictures on a screen of art: select, preview, save, send and collect them. A screen puts
 * `header` into its header, `grid` into its `ArtGrid`, and `dialogs` beside it; it may add callbacks to `grid`, or
 * replace some.
 */
export function useArtActions(images: readonly Artwork[], options: ArtActionOptions = {}) {
  const { showCollectionStatus = true, keepsSelection = false } = options
  const zoom = useGridZoom()
  const selection = useImageSelection<Artwork>()
  const { selectRange, toggleSelection, selectSingle, handleDragSelect, resetSelection } = selection
  const one = useOnePicture()
  const many = useManyPictures({
    // What was selected while they were on their way stays so.
    onDone: (done) => handleDragSelect([], done.map(idOf), done),
  })
  const isBatchRunning = useStoreState((state) => state.imageProgress.mode === 'batch')
  const { getSendMenuItem } = useSendTo()
  const [previewed, setPreviewed] = useState<Artwork | null>(null)
  const [collected, setCollected] = useState<Artwork | Artwork[] | null>(null)

  const { download, send } = one
  const forOne = useMemo(
    () => ({
      onPreview: (image: Artwork) => setPreviewed(withSizedUrls(image)),
      onDownload: (image: Artwork) => download(withSizedUrls(image)),
      onSendToTV: (image: Artwork) => send(withSizedUrls(image)),
      onAddToCollection: (image: Artwork) => setCollected(withSizedUrls(image)),
    }),
    [download, send],
  )
  const { download: downloadMany, send: sendMany, combine } = many
  const forMany = useMemo(
    () => ({
      onBatchDownload(list: Artwork[]) {
        if (list.length > 0) downloadMany(list.map(withSizedUrls))
      },
      onBatchSendToTV(list: Artwork[]) {
        const [first, ...others] = list.map(withSizedUrls)
        if (first && others.length === 0) send(first)
        else if (first) sendMany([first, ...others])
      },
      onBatchCreateCollage: (list: Artwork[]) => combine(list.map(withSizedUrls)),
      onBatchAddToCollection(list: Artwork[]) {
        if (list.length > 0) setCollected(list.map(withSizedUrls))
      },
    }),
    [send, downloadMany, sendMany, combine],
  )

  const onSelect = (event: Modifiers, image: Artwork) => {
    if (event.shiftKey) selectRange(image, images)
    else if (event.metaKey || event.ctrlKey) toggleSelection(image, images)
    else selectSingle(image, images)
  }

  const header = images.length > 0 && (
    <>
      {selection.selectedCount > 0 && (
        <HeaderActionMenu
          triggerMode="selection"
          count={selection.selectedCount}
          items={[
            getSendMenuItem(selection.getSelectedArray(), { onSendToTv: forMany.onBatchSendToTV }),
            {
              key: 'collage',
              label: selection.selectedCount === 1 ? 'Create Polyptych' : 'Create Collage',
              icon: <LayoutGrid />,
              onClick: () => forMany.onBatchCreateCollage(selection.getSelectedArray()),
            },
            {
              key: 'download',
              label: 'Download',
              icon: <Download />,
              disabled: isBatchRunning,
              onClick: () => forMany.onBatchDownload(selection.getSelectedArray()),
            },
            {
              key: 'add-to-collection',
              label: 'Add to Collection',
              icon: <FolderPlus />,
              onClick: () => forMany.onBatchAddToCollection(selection.getSelectedArray()),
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
        onDownload={forOne.onDownload}
        onSendToTV={forOne.onSendToTV}
        onAddToCollection={forOne.onAddToCollection}
      />
      {one.dialogs}
      {many.dialogs}
      <AddToCollectionModal
        isOpen={collected !== null}
        imageData={collected}
        onClose={() => setCollected(null)}
        onSuccess={() => Array.isArray(collected) && !keepsSelection && resetSelection()}
      />
    </>
  )

  return {
    header,
    grid: {
      ...forOne,
      ...forMany,
      showCollectionStatus,
      isSelected: selection.isSelected,
      onSelect,
      onDragSelect: handleDragSelect,
      onResetSelection: resetSelection,
    },
    dialogs,
    selection,
  }
}

import { useLayoutEffect, useState } from 'react'
import type { Artwork } from '../../shared/artwork'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { GridZoom } from '../parts/grid/GridZoom'
import { selectionKeyOf } from '../parts/grid/selection'
import { useImageSelection, type Modifiers } from '../parts/grid/useImageSelection'
import type { CollageEntryState } from '../send/collage/state/initialCollageEditorState'
import { useAskForTvToSendTo } from '../send/sendTo/sendToContext'
import { useGo } from '../window/history/navigation'
import { useGridZoomProps } from './grid/useGridZoomProps'
import { PreviewModal } from './preview/PreviewModal'
import { SelectionMenu } from './SelectionMenu'
import { useBatchActions } from './useBatchActions'
import { useSaveOrSendPicture } from './useSaveOrSendPicture'

interface ArtActionOptions {
  /** Whether tiles show that the user already has the picture in a collection or has downloaded it. */
  showCollectionStatus?: boolean
  /** Whether pictures stay selected after they were added to a collection. */
  keepsSelection?: boolean
  /** Whether a user who has collections must choose one before several pictures are sent to a TV. True if missing. */
  asksForCollection?: boolean
  /** Whether a single picture can be made into a polyptych (one picture across several panels). */
  makesPolyptychs?: boolean
  /** The user's own collection that the screen shows. Missing on screens that show other pictures. */
  ownCollection?: OwnCollection
  /** The pictures that can stay selected. By default, only those that the screen shows. */
  selectable?: readonly Artwork[]
}

interface OwnCollection {
  id: string
  /**
   * True if the collection's pictures are files on this computer. They can't be downloaded or added to another
   * collection.
   */
  isLocal: boolean
  /** Removes pictures from the collection. */
  remove(images: Artwork[]): Promise<void>
}

const notForFiles = {
  onDownload: undefined,
  onBatchDownload: undefined,
  onAddToCollection: undefined,
  onBatchAddToCollection: undefined,
}

/**
 * The actions for the pictures of a screen: select, preview, save and send them, or add them to a collection. A screen
 * puts `header` into its header, `grid` into its `ArtGrid`, and `dialogs` beside the grid. The screen may add callbacks
 * to `grid`, or replace some. Downloading a collage opens it in the collage editor, where the user can save it.
 */
export function useArtActions(images: readonly Artwork[], options: ArtActionOptions = {}) {
  const {
    showCollectionStatus = true,
    keepsSelection = false,
    asksForCollection,
    ownCollection: own,
    makesPolyptychs = true,
    selectable = images,
  } = options
  const zoom = useGridZoomProps()
  const selection = useSelectionAmong(selectable)
  const { deselect, resetSelection } = selection
  const one = useSaveOrSendPicture({ sendsOnly: own !== undefined, preferredCollectionId: own?.id })
  const many = useBatchActions({
    asksForCollection,
    makesPolyptychs,
    // Deselects only the pictures of this batch, because the user may have selected others meanwhile.
    onDone: (done) => deselect(done.map(selectionKeyOf)),
  })
  const askForTv = useAskForTvToSendTo()
  const [previewed, setPreviewed] = useState<Artwork | null>(null)
  const [collected, setCollected] = useState<Artwork | Artwork[] | null>(null)

  const go = useGo()
  const editCollage = (image: Artwork) => {
    const { recipe } = image
    if (!isCollageRecipe(recipe)) return
    const edit = { recipe, image, collectionId: own?.id ?? null }
    go('/collage', { state: { edit } satisfies CollageEntryState })
  }
  const send = async (list: Artwork[]) => {
    const target = await askForTv(list)
    const [first, ...others] = list
    if (!target || !first) return
    if (others.length === 0) one.send(first, target.tv, target.isAgain)
    else many.send([first, ...others], target.tv)
  }
  const forOne = {
    onPreview: setPreviewed,
    onDownload: (image: Artwork) =>
      isCollageRecipe(image.recipe) ? editCollage(image) : one.download(image),
    onSendToTV: (image: Artwork) => void send([image]),
    onAddToCollection: (image: Artwork) => setCollected(image),
  }
  const forMany = {
    onBatchDownload: (list: Artwork[]) => list.length > 0 && many.download(list),
    onBatchSendToTV: (list: Artwork[]) => void send(list),
    onBatchCreateCollage: many.createCollage,
    onBatchAddToCollection: (list: Artwork[]) => list.length > 0 && setCollected(list),
  }

  /** Removes pictures from the collection and deselects them. */
  const remove = async (list: Artwork[]) => {
    await own?.remove(list)
    deselect(list.map(selectionKeyOf))
  }

  const header = images.length > 0 && (
    <>
      {selection.selectedCount > 0 && (
        <SelectionMenu
          selected={selection.getSelectedArray()}
          actions={forMany}
          makesPolyptychs={makesPolyptychs}
          ownCollection={own && { isLocal: own.isLocal, remove: (list) => void remove(list) }}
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
        onSendToTV={forOne.onSendToTV}
        {...(!own?.isLocal && { onDownload: forOne.onDownload, onAddToCollection: forOne.onAddToCollection })}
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
      ...(own?.isLocal && notForFiles),
      ...(own && {
        onEditCollage: editCollage,
        onRemove: (image: Artwork) => void remove([image]),
        onBatchRemove: (list: Artwork[]) => void remove(list),
      }),
      showCollectionStatus,
      isSelected: selection.isSelected,
      onSelect: (event: Modifiers, image: Artwork) => selection.selectByClick(event, image, images),
      onDragSelect: selection.handleDragSelect,
      onResetSelection: resetSelection,
    },
    dialogs,
    selection,
  }
}

/** The selected pictures. Deselects those that leave the list, so that the user can't send them by mistake. */
function useSelectionAmong(images: readonly Artwork[]) {
  const selection = useImageSelection<Artwork>()
  const { selectedImages, deselect } = selection
  useLayoutEffect(() => {
    const selected = Object.keys(selectedImages)
    if (selected.length === 0) return
    const selectable = new Set(images.map(selectionKeyOf))
    deselect(selected.filter((key) => !selectable.has(key)))
  }, [images, selectedImages, deselect])
  return selection
}

import { useCallback, useLayoutEffect, useMemo, useState } from 'react'
import type { Artwork } from '../../shared/artwork'
import { isCollageRecipe } from '../../shared/collageLayouts'
import { AddToCollectionModal } from '../collections/adding/AddToCollectionModal'
import { GridZoom } from '../parts/grid/GridZoom'
import { selectionKeyOf } from '../parts/grid/selection'
import { useImageSelection } from '../parts/grid/useImageSelection'
import type { CollageEntryState } from '../send/collage/initialCollageEditorState'
import { useAskForSendTarget } from '../send/sendTo/sendToContext'
import { useGo } from '../window/navigation'
import type { Modifiers } from './grid/ArtGrid'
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
 * to `grid`, or replace some.
 */
export function useArtActions(images: readonly Artwork[], options: ArtActionOptions = {}) {
  const {
    showCollectionStatus = true,
    keepsSelection = false,
    asksForCollection,
    ownCollection: own,
    makesPolyptychs = true,
  } = options
  const zoom = useGridZoomProps()
  const selection = useImageSelection<Artwork>()
  const { selectedImages, selectRange, toggleSelection, selectSingle, handleDragSelect } = selection
  const { deselect, resetSelection } = selection
  // Deselects pictures that aren't shown any more, so that the user can't send them by mistake.
  useLayoutEffect(() => {
    const selected = Object.keys(selectedImages)
    if (selected.length === 0) return
    const shown = new Set(images.map(selectionKeyOf))
    deselect(selected.filter((key) => !shown.has(key)))
  }, [images, selectedImages, deselect])
  const one = useSaveOrSendPicture({ sendsOnly: own !== undefined, preferredCollectionId: own?.id })
  // Deselects only the pictures that were saved or sent, because the user may have selected others meanwhile.
  const onDone = useCallback((done: Artwork[]) => deselect(done.map(selectionKeyOf)), [deselect])
  const many = useBatchActions({ asksForCollection, makesPolyptychs, onDone })
  const askForTv = useAskForSendTarget()
  const [previewed, setPreviewed] = useState<Artwork | null>(null)
  const [collected, setCollected] = useState<Artwork | Artwork[] | null>(null)

  const go = useGo()
  const collectionId = own?.id ?? null
  const editCollage = useCallback(
    (image: Artwork) => {
      const { recipe } = image
      if (!isCollageRecipe(recipe)) return
      go('/collage', { state: { edit: { recipe, image, collectionId } } satisfies CollageEntryState })
    },
    [go, collectionId],
  )
  const { download, send } = one
  const { download: downloadMany, send: sendMany, combine } = many
  const sendAll = useCallback(
    async (list: Artwork[]) => {
      const target = await askForTv(list)
      const [first, ...others] = list
      if (!target || !first) return
      if (others.length === 0) send(first, target.tv, target.isAgain)
      else sendMany([first, ...others], target.tv)
    },
    [askForTv, send, sendMany],
  )
  const forOne = useMemo(
    () => ({
      onPreview: (image: Artwork) => setPreviewed(image),
      onDownload: (image: Artwork) => (isCollageRecipe(image.recipe) ? editCollage(image) : download(image)),
      onSendToTV: (image: Artwork) => void sendAll([image]),
      onAddToCollection: (image: Artwork) => setCollected(image),
    }),
    [download, sendAll, editCollage],
  )
  const forMany = useMemo(
    () => ({
      onBatchDownload(list: Artwork[]) {
        if (list.length > 0) downloadMany(list)
      },
      onBatchSendToTV: (list: Artwork[]) => void sendAll(list),
      onBatchCreateCollage: (list: Artwork[]) => combine(list),
      onBatchAddToCollection(list: Artwork[]) {
        if (list.length > 0) setCollected(list)
      },
    }),
    [sendAll, downloadMany, combine],
  )

  /** Removes pictures from the collection and deselects them. */
  const remove = async (list: Artwork[]) => {
    await own?.remove(list)
    deselect(list.map(selectionKeyOf))
  }

  const onSelect = (event: Modifiers, image: Artwork) => {
    if (event.shiftKey) selectRange(image, images)
    else if (event.metaKey || event.ctrlKey) toggleSelection(image)
    else selectSingle(image)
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
      onSelect,
      onDragSelect: handleDragSelect,
      onResetSelection: resetSelection,
    },
    dialogs,
    selection,
  }
}

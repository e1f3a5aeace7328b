/*
 * Shows the account's paintings in a grid and connects them to selection, preview, deletion,
 * download, collections and the TV. `usePaintings` supplies the list and its paging, and the body
 * shows one of four states: error, loading, empty or grid, tested in that order. The grid and the
 * preview share the handlers from `useAiArtActions`, whose `modals` are rendered at the end.
 * Another screen can name a painting in the router state, and it opens when the first page
 * arrives.
 */
import { useState } from 'react'
import { CloudOff, Sparkles } from 'lucide-react'
import { useLocation, useNavigate } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { ArtGrid } from '../browse/grid/ArtGrid'
import { useGridZoomProps } from '../browse/grid/useGridZoomProps'
import { PreviewModal } from '../browse/preview/PreviewModal'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { GridZoom } from '../parts/grid/GridZoom'
import { useImageSelection } from '../parts/grid/useImageSelection'
import { Screen } from '../parts/Screen'
import { Spinner } from '../parts/Spinner'
import { thumbnailSrcAvoidingProxy } from '../window/imageUrls'
import { useAiArtActions } from './useAiArtActions'
import { useDeletePaintingDialog } from './useDeletePaintingDialog'
import { usePaintings } from './usePaintings'
import { useRedirectToSignIn } from './useRedirectToSignIn'
import styles from './AiArtScreen.module.css'

/** The screen with the AI paintings that are stored in the user's account. */
export function AiArtScreen() {
  const { pathname, state } = useLocation()
  const navigate = useNavigate()
  useRedirectToSignIn('/ai-art')

  const [previewed, setPreviewed] = useState<Artwork | null>(null)
  // Router state can hold values of any type. This one is only compared with `===`, so a value of
  // the wrong type simply matches no painting.
  const wanted: unknown = state?.openPainting
  const { paintings, total, left, isLoading, isLoadingMore, error, load, showMore, removeFromList } =
    usePaintings((firstPage) => {
      if (!wanted) return
      // Only the first page is searched. If the painting isn't on it, `find` gives `undefined`,
      // which becomes null, and the preview stays closed.
      setPreviewed(firstPage.find(({ id }) => id === wanted) ?? null)
      // Replacing the history entry with the same path drops its state. Otherwise, returning to
      // this entry would open the preview again.
      void navigate(pathname, { replace: true })
    })

  const zoom = useGridZoomProps()
  const selection = useImageSelection<Artwork>()
  const { resetSelection } = selection
  const { sendToTv, addToCollection, download, modals } = useAiArtActions()
  // The selection is cleared together with the list entry, so that a deleted painting can't remain
  // selected.
  const { askToDelete, confirmDialog } = useDeletePaintingDialog((id) => {
    removeFromList(id)
    resetSelection()
  })

  // An empty list alone doesn't prove that the account has no paintings, so the body tests `error`
  // and `isLoading` before this.
  const isEmpty = paintings.length === 0
  // The button appears in the header and in the empty state. The header's is plain while the list
  // is empty, so the two are never both primary.
  const create = (variant: 'primary' | 'plain') => (
    <Button variant={variant} icon={<Sparkles />} onClick={() => void navigate('/create')}>
      Create with AI
    </Button>
  )
  // With a `total` of 1 the subtitle is "1 painting", with 12 it is "12 paintings", and with 0 it
  // is `false`.
  return (
    <Screen
      title={
        <>
          <span aria-hidden>✨</span> AI Art
        </>
      }
      subtitle={total > 0 && `${total} ${total === 1 ? 'painting' : 'paintings'}`}
      actions={
        <>
          {!error && !isEmpty && <GridZoom {...zoom} />}
          {create(isEmpty ? 'plain' : 'primary')}
        </>
      }
    >
      {error ? (
        <EmptyState
          icon={<CloudOff />}
          title={error}
          action={<Button onClick={() => void load()}>Try again</Button>}
        />
      ) : isLoading ? (
        <EmptyState icon={<Spinner size={32} />} title="Loading your paintings…" />
      ) : isEmpty ? (
        <EmptyState icon={<Sparkles />} title="No AI Art Yet" action={create('primary')}>
          Describe a painting and Create with AI makes it, sized for your Frame. Everything you make is kept
          here, apart from your collections.
        </EmptyState>
      ) : (
        <>
          <ArtGrid
            images={paintings}
            getImageUrl={thumbnailSrcAvoidingProxy}
            showCollectionStatus={false}
            isSelected={selection.isSelected}
            onSelect={(event, painting) => selection.selectByClick(event, painting, paintings)}
            onDragSelect={selection.handleDragSelect}
            onResetSelection={resetSelection}
            onPreview={setPreviewed}
            onDownload={(painting) => void download(painting)}
            onSendToTV={sendToTv}
            onAddToCollection={addToCollection}
            onBatchAddToCollection={addToCollection}
            onRemove={({ id }) => askToDelete(String(id))}
            removeLabel="Delete Painting"
          />
          {left > 0 && (
            <div className={styles.more}>
              <Button disabled={isLoadingMore} onClick={() => void showMore()}>
                {isLoadingMore ? 'Loading…' : `Show more (${left})`}
              </Button>
            </div>
          )}
        </>
      )}
      <PreviewModal
        isOpen={previewed !== null}
        image={previewed}
        onClose={() => setPreviewed(null)}
        onDownload={(painting) => void download(painting)}
        onSendToTV={sendToTv}
        onAddToCollection={addToCollection}
      />
      {confirmDialog}
      {modals}
    </Screen>
  )
}

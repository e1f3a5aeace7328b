import { useEffect, useRef } from 'react'
import { FolderPlus, Images, Plus, Trash2, X } from 'lucide-react'
import { Button } from '../../parts/Button'
import { IconButton } from '../../parts/IconButton'
import { Picture } from '../../parts/Picture'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { TvScreenIcon } from '../../browse/grid/tile/TvScreenIcon'
import { titleOfPainting } from '../paintingArtwork'
import { formatPaintingAge } from './paintingAge'
import { TvShapedStage } from './TvShapedStage'
import type { AiPainting } from './requestPainting'
import styles from './AiResultStage.module.css'

interface AiResultStageProps {
  painting: AiPainting
  onSendToTv(): void
  onAddToCollection(): void
  onOpenInAiArt(): void
  onNew(): void
  onDelete(): void
}

/** Shows a finished painting, with buttons for all that the user can do with it. */
export function AiResultStage({
  painting,
  onSendToTv,
  onAddToCollection,
  onOpenInAiArt,
  onNew,
  onDelete,
}: AiResultStageProps) {
  const { mode, orientation, styleLabel, createdAt, isSaved, previewUrl } = painting
  const title = titleOfPainting(painting)
  const facts = [
    styleLabel,
    orientation === 'portrait' ? 'Portrait' : 'Landscape',
    formatPaintingAge(createdAt),
    isSaved ? 'Saved to AI Art' : 'Not kept in AI Art: add it to a collection',
  ]
  const place = useRef<HTMLDivElement>(null)
  // If no element has the focus, moves it to the painting, so that keyboard users can continue from there.
  useEffect(() => {
    if (document.activeElement === document.body) place.current?.focus({ preventScroll: true })
  }, [])
  return (
    <TvShapedStage
      ref={place}
      orientation={orientation}
      foot={
        <div className={styles.foot}>
          <p className={styles.text}>
            <span className={styles.title}>{title}</span>
            <span className={styles.facts}>{facts.filter(Boolean).join(' · ')}</span>
          </p>
          <div className={styles.actions}>
            <Button variant="primary" icon={<TvScreenIcon />} onClick={onSendToTv}>
              Send to TV
            </Button>
            <Button icon={<FolderPlus />} onClick={onAddToCollection}>
              Add to Collection
            </Button>
            {isSaved && (
              <Button icon={<Images />} onClick={onOpenInAiArt}>
                Open in AI Art
              </Button>
            )}
            <Button icon={<Plus />} onClick={onNew}>
              {mode === 'photo' ? 'Paint another photo' : 'New painting'}
            </Button>
            {isSaved && <IconButton label="Delete painting" icon={<Trash2 />} onClick={onDelete} />}
          </div>
        </div>
      }
    >
      {previewUrl && <img src={previewUrl} alt="" draggable={false} className={styles.preview} />}
      <Picture eager src={painting.url} preview={painting.thumbUrl} alt={title} className={styles.picture} />
      <button
        type="button"
        aria-label="Close painting"
        {...tooltipAttributes(isSaved ? 'Close · it stays in AI Art' : 'Close')}
        className={styles.close}
        onClick={onNew}
      >
        <X />
      </button>
    </TvShapedStage>
  )
}

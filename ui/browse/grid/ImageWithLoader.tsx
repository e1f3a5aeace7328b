import type { MouseEvent } from 'react'
import { Download, Eye, Plus, Tv } from 'lucide-react'
import type { Size } from '../../../shared/bridge/pictures'
import { classes } from '../../parts/classes'
import { IconButton } from '../../parts/IconButton'
import { Picture } from '../../parts/Picture'
import styles from './ImageWithLoader.module.css'

interface ImageWithLoaderProps {
  imageId?: string
  src?: string | null
  alt?: string
  size?: Size | null
  selected?: boolean
  note?: string | null
  onClick?(event: MouseEvent): void
  onPreview?(): void
  onDownload?(): void
  onSendToTV?(): void
  onAddToCollection?(): void
}

/** One picture of a grid, with what can be done with it. */
export function ImageWithLoader({
  imageId,
  src,
  alt = '',
  size,
  selected = false,
  note,
  onClick,
  onPreview,
  onDownload,
  onSendToTV,
  onAddToCollection,
}: ImageWithLoaderProps) {
  return (
    <div className={classes(styles.tile, selected && styles.selected)}>
      <button
        type="button"
        data-id={imageId}
        aria-label={alt}
        aria-pressed={selected}
        className={styles.picture}
        onClick={onClick}
      >
        <Picture src={src} alt="" aspect={size ? size.width / size.height : 16 / 9} />
      </button>
      {note && <span className={styles.note}>{note}</span>}
      <div className={styles.actions}>
        {onPreview && <IconButton small label="Preview" icon={<Eye />} onClick={onPreview} />}
        {onDownload && <IconButton small label="Download" icon={<Download />} onClick={onDownload} />}
        {onSendToTV && <IconButton small label="Send to…" icon={<Tv />} onClick={onSendToTV} />}
        {onAddToCollection && (
          <IconButton small label="Add to collection" icon={<Plus />} onClick={onAddToCollection} />
        )}
      </div>
    </div>
  )
}

import type { MouseEvent } from 'react'
import { Download, Eye, LayoutTemplate, Pencil, Plus, Sparkles } from 'lucide-react'
import type { TvPresence } from '../../../../shared/bridge/sending'
import type { CollectionBadge } from '../../../collections/collectionsWithPicture'
import { joinClassNames } from '../../../parts/joinClassNames'
import { IconButton } from '../../../parts/IconButton'
import { Picture } from '../../../parts/Picture'
import { tooltipAttributes } from '../../../parts/TooltipLayer'
import { CollectionStatusBadges, hasAnyBadge, type StatusBadges } from './badges/CollectionStatusBadges'
import { formatDownloadCount, LEAST_SHOWN_DOWNLOADS } from './formatDownloadCount'
import { TvScreenIcon } from './TvScreenIcon'
import styles from './PictureWithActions.module.css'

interface PictureWithActionsProps extends Omit<StatusBadges, 'badges'> {
  src?: string | null
  /** The address of a smaller copy of the picture, shown until `src` has loaded. */
  preview?: string | null
  alt?: string
  /** Screen readers read the title after `alt`, which is often only the artist's name. */
  title?: string | null
  /** The id by which zooming and the keyboard control find the tile. */
  id?: string
  /** The picture's width divided by its height. */
  aspect?: number
  selected?: boolean
  /** The server's text for the quality, such as "4K". */
  quality?: string | null
  downloadCount?: number | null
  isNew?: boolean
  note?: string | null
  isCollage?: boolean
  isPolyptych?: boolean
  collectionBadges?: readonly CollectionBadge[]
  /** The tile has a button for each callback that is given, from here to `onAddToCollection`. */
  onEditCollage?(): void
  onPreview?(): void
  onDownload?(): void
  onSendToTV?(): void
  onAddToCollection?(): void
  onCollectionBadgeClick?(badge: CollectionBadge): void
  onTvBadgeClick?(tvs: readonly TvPresence[]): void
  onClick?(event: MouseEvent): void
  onContextMenu?(event: MouseEvent): void
}

/** One picture of a grid, with its marks and actions. */
export function PictureWithActions(props: PictureWithActionsProps) {
  const { src, preview, alt = '', title, id, aspect, selected = false, onClick, onContextMenu } = props
  return (
    <div className={joinClassNames(styles.tile, selected && styles.selected)} onContextMenu={onContextMenu}>
      <button
        type="button"
        data-id={id}
        aria-label={alt}
        aria-description={title || undefined}
        aria-pressed={selected}
        className={styles.picture}
        onClick={onClick}
        onDoubleClick={props.onPreview}
      >
        <Picture src={src} preview={preview} alt="" aspect={aspect ?? 16 / 9} />
      </button>
      <Marks {...props} />
      <BadgesAndActions {...props} />
    </div>
  )
}

/** Marks that describe the picture, such as its quality. */
function Marks({
  quality,
  note,
  isNew,
  downloadCount,
  isCollage,
  isPolyptych,
  onEditCollage,
}: PictureWithActionsProps) {
  const downloads = downloadCount ?? 0
  const kind = isPolyptych ? 'Polyptych' : 'Collage'
  const editLabel = `Edit ${kind.toLowerCase()}`
  return (
    <div className={styles.marks}>
      {quality && (
        <span className={joinClassNames(styles.mark, styles.quality, qualityStyle(quality))}>{quality}</span>
      )}
      {note && <span className={joinClassNames(styles.mark, styles.note)}>{note}</span>}
      {isNew && (
        <span className={styles.mark}>
          <Sparkles aria-hidden /> New
        </span>
      )}
      {downloads >= LEAST_SHOWN_DOWNLOADS && (
        <span className={styles.mark} {...tooltipAttributes(`${downloads.toLocaleString()} downloads`)}>
          <Download aria-hidden /> {formatDownloadCount(downloads)}
        </span>
      )}
      {isCollage &&
        (onEditCollage ? (
          <button
            type="button"
            aria-label={editLabel}
            className={styles.mark}
            onClick={onEditCollage}
            {...tooltipAttributes(editLabel)}
          >
            <LayoutTemplate aria-hidden /> {kind}
          </button>
        ) : (
          <span className={styles.mark}>
            <LayoutTemplate aria-hidden /> {kind}
          </span>
        ))}
    </div>
  )
}

const qualityStyle = (quality: string) => ({ '4k': styles.best, hd: styles.good })[quality.toLowerCase()]

/** Shows where the picture already is. While the pointer or the focus is on the tile, it also shows the actions. */
function BadgesAndActions({
  collectionBadges,
  tvTargets,
  showDownloadedFallback,
  showDesktopOnly,
  onCollectionBadgeClick,
  onTvBadgeClick,
  onEditCollage,
  onPreview,
  onDownload,
  onSendToTV,
  onAddToCollection,
}: PictureWithActionsProps) {
  const status = { badges: collectionBadges, tvTargets, showDownloadedFallback, showDesktopOnly }
  const hasActions = onEditCollage || onPreview || onDownload || onSendToTV || onAddToCollection
  return (
    <div className={styles.foot}>
      {hasAnyBadge(status) && (
        <div className={styles.status}>
          <CollectionStatusBadges
            {...status}
            onBadgeClick={onCollectionBadgeClick}
            onTvBadgeClick={onTvBadgeClick}
          />
        </div>
      )}
      {hasActions && (
        <div className={styles.actions}>
          {onEditCollage && (
            <IconButton small label="Edit collage" icon={<Pencil />} onClick={onEditCollage} />
          )}
          {onPreview && <IconButton small label="Preview" icon={<Eye />} onClick={onPreview} />}
          {onDownload && <IconButton small label="Download" icon={<Download />} onClick={onDownload} />}
          {onSendToTV && <IconButton small label="Send to…" icon={<TvScreenIcon />} onClick={onSendToTV} />}
          {onAddToCollection && (
            <IconButton small label="Add to collection" icon={<Plus />} onClick={onAddToCollection} />
          )}
        </div>
      )}
    </div>
  )
}

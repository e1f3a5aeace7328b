import { memo, type KeyboardEvent, type MouseEvent } from 'react'
import { Ellipsis, Image } from 'lucide-react'
import { joinClassNames } from '../../../parts/joinClassNames'
import { gridMarks } from '../../../parts/grid/gridMarks'
import { IconButton } from '../../../parts/IconButton'
import { Picture } from '../../../parts/Picture'
import { tooltipAttributes } from '../../../parts/TooltipLayer'
import { MattePreview } from '../../mattes/MattePreview'
import { tvScreenAspect } from '../../mattes/matteGeometry'
import { PictureBadge } from '../../PictureBadge'
import { formatTvArtSourceAndId, getTvArtDisplayTitle } from '../pieces/tvArtTexts'
import type { TvPiece } from '../pieces/tvPieces'
import { findMatteColor, parseMatteId } from '../../mattes/mattes'
import type { TvArtThumbnails } from '../pieces/tvArtThumbnails'
import { useTvArtThumbnail } from '../pieces/useTvArtThumbnail'
import styles from './TvArtTile.module.css'

export interface TileActions {
  /** A click selects one piece. With Shift, Cmd or Ctrl, it selects several. */
  onChoose(item: TvPiece, event: MouseEvent): void
  onContextMenu(item: TvPiece, event: MouseEvent): void
  onMore(item: TvPiece, button: HTMLElement): void
  onKeyDown(item: TvPiece, event: KeyboardEvent): void
}

interface TvArtTileProps {
  item: TvPiece
  thumbnails: TvArtThumbnails
  actions: TileActions
  matteId: string
  portrait: boolean
  isCurrent: boolean
  isSelected: boolean
  /** True for the one tile that the Tab key stops at. */
  isTabStop: boolean
  isMenuOpen: boolean
  /** True while Orvella is asking the TV to show this piece. */
  isBusy: boolean
}

/** One piece on the TV, drawn with its matte. */
export const TvArtTile = memo(function TvArtTile({
  item,
  thumbnails,
  actions,
  matteId,
  portrait,
  isCurrent,
  isSelected,
  isTabStop,
  isMenuOpen,
  isBusy,
}: TvArtTileProps) {
  const title = getTvArtDisplayTitle(item)
  const meta = formatTvArtSourceAndId(item)
  return (
    <div
      {...gridMarks.item}
      data-keeps-selection
      className={joinClassNames(styles.tile, isSelected && styles.selected)}
      onContextMenu={(event) => actions.onContextMenu(item, event)}
    >
      <button
        type="button"
        data-content-id={item.content_id}
        aria-label={isCurrent ? `${title}, on the TV now` : title}
        aria-pressed={isSelected}
        tabIndex={isTabStop ? 0 : -1}
        className={styles.piece}
        onClick={(event) => actions.onChoose(item, event)}
        onKeyDown={(event) => actions.onKeyDown(item, event)}
        {...tooltipAttributes(meta ? `${title} - ${meta}` : title)}
      >
        <TilePicture contentId={item.content_id} {...{ thumbnails, matteId, portrait }} />
      </button>
      {isCurrent && <PictureBadge>Current</PictureBadge>}
      <IconButton
        small
        label="More"
        aria-label="More actions"
        aria-haspopup="menu"
        aria-expanded={isMenuOpen}
        aria-busy={isBusy}
        tabIndex={isTabStop ? 0 : -1}
        icon={<Ellipsis />}
        className={styles.more}
        onClick={(event) => actions.onMore(item, event.currentTarget)}
      />
    </div>
  )
})

function TilePicture({
  contentId,
  thumbnails,
  matteId,
  portrait,
}: Pick<TvArtTileProps, 'thumbnails' | 'matteId' | 'portrait'> & { contentId: string }) {
  const picture = useTvArtThumbnail(thumbnails, contentId)
  const { typeId, colorId } = parseMatteId(matteId)
  if (!picture) return <PicturePlaceholder portrait={portrait} />
  if (typeId === 'none') return <Picture src={picture} alt="" aspect={tvScreenAspect(portrait)} eager />
  return (
    <MattePreview
      portrait={portrait}
      matteType={typeId}
      matteColor={findMatteColor(colorId)}
      artworkSrc={picture}
      showBezel={false}
    />
  )
}

/** Shown instead of a picture that hasn't loaded yet or can't be loaded. */
export function PicturePlaceholder({ portrait }: { portrait: boolean }) {
  return (
    <span className={styles.placeholder} style={{ aspectRatio: tvScreenAspect(portrait) }}>
      <Image aria-hidden />
    </span>
  )
}

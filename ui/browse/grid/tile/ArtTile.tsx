/*
 * Turns an artwork record, its marks and the grid's callbacks into the props of one
 * `PictureWithActions`. The tile holds no state: everything it shows comes from its props, and
 * clicks go back out through `actions` with the artwork added. `haveSameInputs` decides whether a
 * render can be skipped. It compares the lists of badges and TVs entry by entry, but everything
 * else by identity, so a caller that builds a new `actions` object each time makes the tile render
 * each time.
 */
import { memo, type MouseEvent } from 'react'
import type { Artwork } from '../../../../shared/artwork'
import type { TvPresence } from '../../../../shared/bridge/sending'
import { isCollageRecipe } from '../../../../shared/collageLayouts'
import { isDesktopOnlyImage } from '../../../collections/records/collectionDisplayImages'
import type { CollectionBadge } from '../../../collections/collectionsWithPicture'
import { isOnlyThumbnailFramed, largePictureSrc } from '../../../window/imageUrls'
import { PictureWithActions } from './PictureWithActions'
import type { TileMarks } from './useGetTileMarks'

export interface TileActions {
  onSelect?(event: MouseEvent, image: Artwork): void
  onPreview?(image: Artwork): void
  onDownload?(image: Artwork): void
  onSendToTV?(image: Artwork): void
  onAddToCollection?(image: Artwork): void
  onEditCollage?(image: Artwork): void
  onContextMenu?(event: MouseEvent, image: Artwork): void
  onCollectionBadgeClick?(badge: CollectionBadge): void
  onTvBadgeClick?(tvs: readonly TvPresence[], image: Artwork): void
}

interface ArtTileProps extends TileMarks {
  image: Artwork
  id: string
  /**
   * Shown as the picture itself, or as the preview while a larger one loads.
   */
  url: string | null | undefined
  aspect: number
  /** True if the tile is wider than a thumbnail, and needs a larger picture. */
  isLarge: boolean
  selected: boolean
  note: string | null | undefined
  actions: TileActions
}

/** One artwork of the grid. It is only rendered again when something about it has changed. */
export const ArtTile = memo(function ArtTile({
  image,
  id,
  url,
  aspect,
  isLarge,
  selected,
  note,
  badges,
  tvs,
  isDownloaded,
  actions,
}: ArtTileProps) {
  const { recipe } = image
  const isCollage = isCollageRecipe(recipe)
  // Without a larger picture, `url` is the only source and there is no preview. With one, `url`
  // becomes the preview, and also the source if `largePictureSrc` gives nothing.
  const hasLarge = isLarge && !isOnlyThumbnailFramed(image)
  const { onEditCollage, onTvBadgeClick } = actions
  // Keeps a missing action undefined, because `PictureWithActions` draws a button for each
  // callback it gets. A wrapper around nothing would leave a button that does nothing.
  const withImage = (action: ((image: Artwork) => void) | undefined) => action && (() => action(image))
  return (
    <PictureWithActions
      id={id}
      src={(hasLarge && largePictureSrc(image)) || url}
      preview={hasLarge ? url : null}
      alt={image.username || image.title || 'Art'}
      title={image.username && image.title}
      aspect={aspect}
      selected={selected}
      quality={image.quality}
      downloadCount={image.download_count}
      isNew={image.is_new}
      note={note}
      isCollage={isCollage}
      isPolyptych={isCollage && Boolean(recipe.collage.span)}
      collectionBadges={badges}
      tvTargets={tvs}
      showDownloadedFallback={isDownloaded}
      showDesktopOnly={isDesktopOnlyImage(image)}
      onEditCollage={isCollage ? withImage(onEditCollage) : undefined}
      onPreview={withImage(actions.onPreview)}
      onDownload={withImage(actions.onDownload)}
      onSendToTV={withImage(actions.onSendToTV)}
      onAddToCollection={withImage(actions.onAddToCollection)}
      onCollectionBadgeClick={actions.onCollectionBadgeClick}
      onTvBadgeClick={(targets) => onTvBadgeClick?.(targets, image)}
      onClick={(event) => actions.onSelect?.(event, image)}
      onContextMenu={(event) => actions.onContextMenu?.(event, image)}
    />
  )
}, haveSameInputs)

/** Compares badges and TVs by their content, because their lists are often new objects with the same content. */
function haveSameInputs(before: ArtTileProps, after: ArtTileProps): boolean {
  const { badges, tvs, ...rest } = after
  return (
    Object.entries(rest).every(([name, value]) => Object.is(value, before[name as keyof ArtTileProps])) &&
    haveSameContent(before.badges, badges) &&
    haveSameContent(before.tvs, tvs)
  )
}

/**
 * Order counts: the same two badges in swapped places are a change. Fields are compared with
 * `Object.is`, so a field that holds a new object also counts as changed. The lengths are compared
 * first, so that `after[place]` exists for each place.
 */
const haveSameContent = <T extends object>(before: readonly T[], after: readonly T[]): boolean =>
  before === after ||
  (before.length === after.length &&
    before.every((one, place) =>
      Object.entries(one).every(([name, value]) => Object.is(value, after[place]![name as keyof T])),
    ))

import type { ReactNode } from 'react'
import { Check, Laptop } from 'lucide-react'
import type { TvPresence } from '../../../../../shared/bridge/sending'
import type { CollectionBadge } from '../../../../collections/collectionsWithPicture'
import { IconButton } from '../../../../parts/IconButton'
import { tooltipAttributes } from '../../../../parts/TooltipLayer'
import { TvScreenIcon } from '../TvScreenIcon'
import styles from './CollectionStatusBadges.module.css'

const mostShown = 3

export interface StatusBadges {
  badges?: readonly CollectionBadge[]
  tvTargets?: readonly TvPresence[]
  /** Shows that the picture is saved on this computer, if it is in no collection and on no TV. */
  showDownloadedFallback?: boolean
  /** Shows that the picture exists only on this computer, and not in the account. */
  showDesktopOnly?: boolean
}

interface CollectionStatusBadgesProps extends StatusBadges {
  /**
   * Called after a click on a collection's badge, to open the collection. Grids pass a function from `useTileActions`.
   */
  onBadgeClick?(badge: CollectionBadge): void
  onTvBadgeClick?(tvs: readonly TvPresence[]): void
}

/** Shows in which collections and on which TVs a picture is, and whether it is on this computer. */
export function CollectionStatusBadges({
  badges = [],
  tvTargets = [],
  showDownloadedFallback,
  showDesktopOnly,
  onBadgeClick,
  onTvBadgeClick,
}: CollectionStatusBadgesProps) {
  const more = badges.length - mostShown
  const isOnlyDownloaded = showDownloadedFallback && badges.length === 0 && tvTargets.length === 0
  return (
    <>
      {badges.slice(0, mostShown).map((badge) => (
        <button
          key={badge.id}
          type="button"
          aria-label={`Open ${badge.name}`}
          className={styles.badge}
          onClick={() => onBadgeClick?.(badge)}
          {...tooltipAttributes(`Go to ${badge.name}`)}
        >
          {badge.emoji}
        </button>
      ))}
      {more > 0 && (
        <LabelledBadge label={`${more} more ${more === 1 ? 'collection' : 'collections'}`}>
          +{more}
        </LabelledBadge>
      )}
      {tvTargets.length > 0 && (
        <IconButton
          label={tvTargets.map(({ name }) => name || 'TV').join(', ')}
          icon={<TvScreenIcon variant="tracked" />}
          className={styles.badge}
          onClick={() => onTvBadgeClick?.(tvTargets)}
        />
      )}
      {showDesktopOnly && (
        <LabelledBadge label="Desktop only">
          <Laptop aria-hidden />
        </LabelledBadge>
      )}
      {isOnlyDownloaded && (
        <LabelledBadge label="Already downloaded">
          <Check aria-hidden />
        </LabelledBadge>
      )}
    </>
  )
}

function LabelledBadge({ label, children }: { label: string; children: ReactNode }) {
  return (
    <span role="img" aria-label={label} className={styles.badge} {...tooltipAttributes(label)}>
      {children}
    </span>
  )
}

export const hasAnyBadge = ({
  badges,
  tvTargets,
  showDownloadedFallback,
  showDesktopOnly,
}: StatusBadges): boolean =>
  Boolean(badges?.length || tvTargets?.length || showDownloadedFallback || showDesktopOnly)

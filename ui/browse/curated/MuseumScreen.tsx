import { useCallback, useEffect, useRef, useState } from 'react'
import { CloudOff, MapPin } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { ArtGrid } from '../grid/ArtGrid'
import type { UnsplashMuseum } from './museums'
import { useArtActions } from '../useArtActions'
import { useLoadMoreNearPageEnd } from '../useLoadMoreNearPageEnd'
import { EmptyState } from '../../parts/EmptyState'
import { Screen } from '../../parts/Screen'
import { Spinner } from '../../parts/Spinner'
import { appendUniqueById } from '../../window/appendUniqueById'
import { unsplashApi, type Photographer } from '../../window/clients/unsplashApi'
import { thumbnailSrc } from '../../window/imageUrls'
import styles from './MuseumScreen.module.css'

/** A museum's works on Unsplash. They are loaded page by page. */
export function MuseumScreen({ museum }: { museum: UnsplashMuseum }) {
  const { profile, images, isLoading, hasFailed, hasEnded, loadMore } = useMuseum(museum.username)
  const art = useArtActions(images, { asksForCollection: false })
  useLoadMoreNearPageEnd(loadMore, { isDisabled: isLoading || hasEnded, pausesBeforeRetry: hasFailed })
  return (
    <Screen
      title={profile?.name || museum.name}
      leading={<img src={profile?.profile_image?.large || museum.photo} alt="" className={styles.portrait} />}
      subtitle={profile && <Facts profile={profile} username={museum.username} />}
      actions={art.header}
      onClickHeaderBackground={art.selection.resetSelection}
    >
      {images.length > 0 ? (
        <ArtGrid {...art.grid} images={images} getImageUrl={thumbnailSrc} />
      ) : hasEnded ? (
        <EmptyState title="No images found." />
      ) : hasFailed ? (
        <EmptyState icon={<CloudOff />} title="Could not load museum profile.">
          Check your internet connection. Orvella keeps trying.
        </EmptyState>
      ) : (
        <EmptyState icon={<Spinner size={32} />} title="Loading museum..." />
      )}
      <div className={styles.more} role="status">
        {(isLoading || hasFailed) && images.length > 0 && <Spinner />}
      </div>
      {art.dialogs}
    </Screen>
  )
}

const referral = '?utm_source=orvella&utm_medium=referral'

function Facts({ profile, username }: { profile: Photographer; username: string }) {
  const { location, links, portfolio_url: portfolio } = profile
  const page = links?.html || `https://unsplash.com/@${username}`
  return (
    <span className={styles.facts}>
      {location && (
        <span>
          <MapPin aria-hidden /> {location}
        </span>
      )}
      <a href={page + referral} target="_blank" rel="noreferrer">
        @{username}
      </a>
      {portfolio && /^https?:/.test(portfolio) && (
        <a href={portfolio} target="_blank" rel="noreferrer">
          {portfolio.replace(/^https?:\/\//, '').replace(/\/$/, '')}
        </a>
      )}
    </span>
  )
}

function useMuseum(username: string) {
  const [profile, setProfile] = useState<Photographer | null>(null)
  const [images, setImages] = useState<Artwork[]>([])
  const [isLoading, setLoading] = useState(true)
  const [hasFailed, setFailed] = useState(false)
  const [hasEnded, setEnded] = useState(false)
  const page = useRef(1)

  useEffect(() => {
    unsplashApi
      .getPhotographer(username)
      .then(setProfile, (error: unknown) => console.error('Error loading museum:', error))
  }, [username])

  const loadMore = useCallback(async () => {
    setLoading(true)
    try {
      const { images: more = [] } = await unsplashApi.getCollectionPhotos(username, page.current)
      page.current++
      if (more.length === 0) setEnded(true)
      setImages((before) => appendUniqueById(before, more.map(artworkFromRecord)))
      setFailed(false)
    } catch (error) {
      console.error('Error loading more museum images:', error)
      setFailed(true)
    }
    setLoading(false)
  }, [username])
  useEffect(() => void loadMore(), [loadMore])
  return { profile, images, isLoading, hasFailed, hasEnded, loadMore }
}

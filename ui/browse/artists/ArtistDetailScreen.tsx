import { useEffect, useState } from 'react'
import { CloudOff, Palette } from 'lucide-react'
import { useLocation, useParams } from 'react-router'
import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import { NewCollageButton } from '../NewCollageButton'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Picture } from '../../parts/Picture'
import { Screen } from '../../parts/Screen'
import { artistsApi } from '../../window/clients/artistsApi'
import { thumbnailSrc, toDisplayImageUrl } from '../../window/imageUrls'
import { useMainScrollReset } from '../../window/history/ScrollReset'
import { ArtGrid } from '../grid/ArtGrid'
import { MediaGridSkeleton } from '../grid/MediaGridSkeleton'
import { useArtActions } from '../useArtActions'
import { fillMissingAuthorFromUsername } from '../fillMissingAuthorFromUsername'
import type { Artist } from './artist'
import styles from './ArtistDetailScreen.module.css'

/**
 * The page of one artist. Because of the `key`, React creates a new component for another artist and for a retry. So
 * late answers to earlier requests are never shown.
 */
export function ArtistDetailScreen() {
  const { slug = '' } = useParams()
  const { state } = useLocation()
  const [attempt, setAttempt] = useState(1)
  return (
    <ArtistPage
      key={`${slug} ${attempt}`}
      slug={slug}
      given={(state as { artist?: Artist } | null)?.artist ?? null}
      onRetry={() => setAttempt(attempt + 1)}
    />
  )
}

interface ArtistPageProps {
  slug: string
  /** The artist's record, if the link to this page contained it. */
  given: Artist | null
  onRetry(): void
}

function ArtistPage({ slug, given, onRetry }: ArtistPageProps) {
  const { artist, images, loading, error } = useArtist(slug, given)
  const art = useArtActions(images, { makesPolyptychs: false })
  const { selection } = art
  useMainScrollReset(slug, loading, images.length)
  return (
    <Screen
      title={artist?.name || slug}
      leading={
        artist?.image_url && (
          <span className={styles.portrait}>
            <Picture eager src={toDisplayImageUrl(artist.image_url)} alt="" />
          </span>
        )
      }
      actions={
        <>
          {art.header}
          <NewCollageButton
            images={images}
            selected={selection.getSelectedArray()}
            contentsInTooltip="this artist's work"
            makesPolyptychs={false}
            onBeforeOpen={selection.resetSelection}
          />
        </>
      }
      onClickHeaderBackground={selection.resetSelection}
    >
      {loading && images.length === 0 ? (
        <MediaGridSkeleton count={12} />
      ) : images.length > 0 ? (
        <ArtGrid {...art.grid} images={images} getImageUrl={thumbnailSrc} />
      ) : (
        !error && (
          <EmptyState icon={<Palette />} title="No art available yet">
            We couldn't find any images for this artist right now. Try another artist or check back later.
          </EmptyState>
        )
      )}
      {error && (
        <EmptyState
          icon={<CloudOff />}
          title="Couldn't load this artist"
          action={<Button onClick={onRetry}>Try Again</Button>}
        >
          {error}
        </EmptyState>
      )}
      {art.dialogs}
    </Screen>
  )
}

function useArtist(slug: string, given: Artist | null) {
  const [artist, setArtist] = useState(given)
  const [images, setImages] = useState<Artwork[]>([])
  const [loading, setLoading] = useState(true)
  const [error, setError] = useState<string | null>(null)

  const isGiven = given !== null
  useEffect(() => {
    if (isGiven) return
    artistsApi.getArtist(slug).then(
      (found) => setArtist(found as Artist | null),
      (failure: unknown) => {
        console.error('Failed to fetch artist:', failure)
        setError('Failed to load artist')
      },
    )
  }, [slug, isGiven])

  useEffect(() => {
    artistsApi
      .getArtistImages(slug)
      .then((found) =>
        setImages(Array.isArray(found) ? (found as ArtworkRecord[]).map(toArtworkWithAuthor) : []),
      )
      .catch((failure: unknown) => {
        console.error('Failed to fetch artist images:', failure)
        setError('Failed to load images')
      })
      .finally(() => setLoading(false))
  }, [slug])
  return { artist, images, loading, error }
}

const toArtworkWithAuthor = (item: ArtworkRecord) => fillMissingAuthorFromUsername(artworkFromRecord(item))

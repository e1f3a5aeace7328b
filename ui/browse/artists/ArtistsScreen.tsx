import { useCallback, useEffect, useState } from 'react'
import { CloudOff } from 'lucide-react'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Picture } from '../../parts/Picture'
import { Screen } from '../../parts/Screen'
import { findListInAnswerOrEmpty } from '../../../shared/serverAnswers'
import { artistsApi } from '../../window/clients/artistsApi'
import { toDisplayImageUrl } from '../../window/imageUrls'
import { useGo } from '../../window/history/navigation'
import { artistLifespan, artistRoute, type Artist } from './artist'
import { ArtistCardSkeleton } from './ArtistCardSkeleton'
import styles from './ArtistCards.module.css'

/** The list of all artists that the account server offers. */
export function ArtistsScreen() {
  const { artists, loading, error, load } = useArtists()
  const go = useGo()
  return (
    <Screen title="Artists">
      {loading ? (
        <ArtistCardSkeleton count={6} />
      ) : error ? (
        <EmptyState
          icon={<CloudOff />}
          title={error}
          action={<Button onClick={() => void load()}>Try Again</Button>}
        />
      ) : (
        <ul className={styles.cards}>
          {artists.map((artist) => (
            <li key={artist.slug}>
              <button
                type="button"
                className={styles.card}
                onClick={() => go(artistRoute(artist.slug), { state: { artist } })}
              >
                <Portrait artist={artist} />
                <span className={styles.name}>{artist.name}</span>
                <span className={styles.life}>{artistLifespan(artist.metadata)}</span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </Screen>
  )
}

function Portrait({ artist: { name, image_url } }: { artist: Artist }) {
  return (
    <span className={styles.portrait}>
      {image_url ? (
        <Picture src={toDisplayImageUrl(image_url)} alt="" />
      ) : (
        <span aria-hidden>{name.trim().charAt(0)}</span>
      )}
    </span>
  )
}

function useArtists() {
  const [artists, setArtists] = useState<Artist[]>([])
  const [loading, setLoading] = useState(true)
  const [error, setError] = useState<string | null>(null)
  const load = useCallback(async () => {
    setLoading(true)
    setError(null)
    try {
      setArtists(findListInAnswerOrEmpty<Artist>(await artistsApi.getArtists(), ['artists']))
    } catch (failure) {
      console.error('Failed to fetch artists:', failure)
      setError('Failed to load artists')
    }
    setLoading(false)
  }, [])
  useEffect(() => void load(), [load])
  return { artists, loading, error, load }
}

import { useState } from 'react'
import { Plus, Tv } from 'lucide-react'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'
import { Spinner } from '../parts/Spinner'
import { useStoreState } from '../appStore'
import { SingleTvIcon } from '../parts/WallIcon'
import { AddTvModal } from './adding/AddTvModal'
import { tvKeyOf } from '../../shared/tvKeys'
import { tvNameOf } from '../../shared/tvName'
import { TvScreenRoute } from './art/TvScreen'
import { usePrimaryTvChoice } from './usePrimaryTvChoice'
import styles from './HomePrimaryTv.module.css'

/** Shows the art on the primary TV. If there is no primary TV, lets the user choose one or add a TV. */
export function HomePrimaryTv() {
  const { isLoaded, selectedTVs: tvs } = useStoreState((state) => state.tvManagement)
  const { primaryKey, savingKey, savePrimary } = usePrimaryTvChoice()
  const [isAdding, setAdding] = useState(false)
  const primary = tvs.find((tv) => tvKeyOf(tv) === primaryKey)

  if (isLoaded && primary) return <TvScreenRoute shown={tvKeyOf(primary)} />
  return (
    <div className={styles.home}>
      {!isLoaded ? (
        <EmptyState icon={<Spinner size={32} />} title="Loading your TVs..." />
      ) : tvs.length > 0 ? (
        <>
          <EmptyState icon={<Tv />} title="Choose a Primary TV">
            Home now opens directly into your primary TV&apos;s art library. Pick the TV you want Home to open
            by default.
          </EmptyState>
          <div className={styles.choices}>
            {tvs.map((tv) => (
              <button
                key={tvKeyOf(tv)}
                type="button"
                disabled={savingKey !== null}
                className={styles.choice}
                onClick={() => savePrimary(tvKeyOf(tv), 'Failed to persist primary TV from Home:')}
              >
                <SingleTvIcon orientation={tv.orientation} />
                <span className={styles.name}>{tvNameOf(tv)}</span>
                <span className={styles.ip}>{tv.ip}</span>
                <span className={styles.action}>
                  {savingKey === tvKeyOf(tv) ? 'Saving...' : 'Make Primary TV'}
                </span>
              </button>
            ))}
          </div>
        </>
      ) : (
        <EmptyState
          icon={<Tv />}
          title="Add a TV to get started"
          action={
            <Button variant="primary" icon={<Plus />} onClick={() => setAdding(true)}>
              Add TV
            </Button>
          }
        >
          Add your Samsung Frame TV to get full control over your art library, slideshow &amp; tv settings.
        </EmptyState>
      )}
      <AddTvModal isOpen={isAdding} onClose={() => setAdding(false)} />
    </div>
  )
}

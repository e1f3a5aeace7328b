import { useEffect, useMemo, useRef } from 'react'
import { Check } from 'lucide-react'
import { getArtworkStableId } from '../../../shared/artworkStableId'
import type { Artwork } from '../../../shared/artwork'
import { ArtGrid } from '../../browse/grid/ArtGrid'
import { getCollectionDisplayImages } from '../../collections/collectionDisplayImages'
import { defaultCollection } from '../../collections/libraryRecords'
import type { UserCollection } from '../../collections/userCollection'
import { hostBridge } from '../../bridge'
import { classes } from '../../parts/classes'
import { Slider } from '../../parts/Slider'
import { tooltipWhenCut } from '../../parts/Tooltip'
import { SceneCardWall } from '../../scenes/SceneCardWall'
import { sceneLook } from '../../scenes/sceneLook'
import { makeArtworkSnapshot } from '../form/artworkSnapshots'
import type { AutomationFormState } from '../form/formState'
import type { ActionPageProps } from './ActionPage'
import { CollectionCards, tintOf } from './CollectionCards'
import { Pills } from './Pills'
import { tvsByKey } from '../../window/savedTvs'
import styles from './StepSettings.module.css'

interface StepSettingsProps extends ActionPageProps {
  /** The form as the step on the page has it. */
  view: AutomationFormState
}

export function StepSettings(props: StepSettingsProps) {
  const { view, change } = props
  switch (view.actionType) {
    case 'set-brightness':
      return (
        <Level
          label="Brightness"
          value={view.brightness}
          least={0}
          most={10}
          onChange={(brightness) => change({ brightness })}
        />
      )
    case 'set-color-temperature':
      return (
        <Level
          label="Color Tone"
          value={view.colorTemperature}
          least={-5}
          most={5}
          ends={['Cooler', 'Warmer']}
          onChange={(colorTemperature) => change({ colorTemperature })}
        />
      )
    case 'set-slideshow-status':
      return <Slideshow {...props} />
    case 'display-specific-artwork':
      return <SpecificArtwork {...props} />
    case 'display-random-artwork':
      return <RandomArtwork {...props} />
    case 'sync-collection':
      return <Sync {...props} />
    case 'show-scene':
      return <SceneChoice {...props} />
    default:
      return null
  }
}

interface LevelProps {
  label: string
  value: string
  least: number
  most: number
  ends?: [string, string]
  onChange(value: string): void
}

function Level({ label, value, least, most, ends, onChange }: LevelProps) {
  const format = (level: number) => (least < 0 && level > 0 ? `+${level}` : String(level))
  return (
    <section>
      <h3 className={styles.label}>{label}</h3>
      <Slider
        label={label}
        className={styles.slider}
        value={Number(value)}
        min={least}
        max={most}
        format={format}
        onChange={(level) => onChange(String(level))}
      />
      {ends && (
        <div className={styles.ends}>
          <span>{ends[0]}</span>
          <span>{ends[1]}</span>
        </div>
      )}
    </section>
  )
}

const slideshowModes = [
  { value: 'shuffled', label: 'Shuffled' },
  { value: 'sequential', label: 'Sequential' },
  { value: 'off', label: 'Turn Off' },
]
const slideshowDurationOptions = [
  { value: '3', label: '3min' },
  { value: '15', label: '15min' },
  { value: '60', label: '1hr' },
  { value: '720', label: '12hr' },
  { value: '1440', label: '1day' },
  { value: '10080', label: '7days' },
]

function Slideshow({ view, change }: StepSettingsProps) {
  return (
    <>
      <Pills
        label="Slideshow Mode"
        options={slideshowModes}
        isChosen={(mode) => mode === view.slideshowMode}
        onChoose={(slideshowMode) => change({ slideshowMode })}
      />
      {view.slideshowMode !== 'off' && (
        <Pills
          label="Duration"
          options={slideshowDurationOptions}
          isChosen={(minutes) => minutes === view.slideshowDuration}
          onChoose={(slideshowDuration) => change({ slideshowDuration })}
        />
      )}
    </>
  )
}

const thumbnailOf = ({ urls, full_url, url }: Artwork) =>
  urls?.thumb || urls?.regular || urls?.full || full_url || url

function SpecificArtwork({ view, collections, change }: StepSettingsProps) {
  const collection = collections.find(({ id }) => String(id) === view.selectedCollectionId)
  return (
    <>
      <CollectionCards
        label="Choose A Collection"
        collections={collections}
        isChosen={(id) => id === view.selectedCollectionId}
        onChoose={(selectedCollectionId) =>
          change({ selectedCollectionId, selectedArtworkId: '', selectedArtworkSnapshot: null })
        }
      />
      {collection && <ArtworkChoice view={view} collection={collection} change={change} />}
    </>
  )
}

function ArtworkChoice({
  view,
  collection,
  change,
}: Pick<StepSettingsProps, 'view' | 'change'> & { collection: UserCollection }) {
  const images = getCollectionDisplayImages(collection)
  const snapshotOf = (image: Artwork) => makeArtworkSnapshot(image, collection)
  const section = useRef<HTMLElement>(null)
  // In a low window they would begin below what is in sight.
  useEffect(() => {
    const frame = requestAnimationFrame(() => section.current?.scrollIntoView({ block: 'start' }))
    return () => cancelAnimationFrame(frame)
  }, [collection.id])
  return (
    <section ref={section}>
      <h3 className={styles.label}>Choose Artwork</h3>
      {images.length === 0 ? (
        <p className={styles.hint}>This collection does not have any artwork ready yet.</p>
      ) : (
        <ArtGrid
          pickOnly
          showCollectionStatus={false}
          images={images}
          getImageUrl={thumbnailOf}
          getNote={(image) =>
            image.title || image.file_name || image.username || `Artwork ${images.indexOf(image) + 1}`
          }
          isSelected={(image) => getArtworkStableId(snapshotOf(image)) === view.selectedArtworkId}
          onSelect={(_modifiers, image) => {
            const selectedArtworkSnapshot = snapshotOf(image)
            change({
              selectedArtworkSnapshot,
              selectedArtworkId: getArtworkStableId(selectedArtworkSnapshot),
            })
          }}
        />
      )}
    </section>
  )
}

const sources = [
  { value: 'collections', label: 'Collections' },
  { value: 'tv-tracking', label: 'On Primary TV' },
]
const orders = [
  { value: 'allow-repeat', label: 'Shuffle' },
  { value: 'fair-rotation', label: 'Fair rotation' },
]

function RandomArtwork({ view, collections, change }: StepSettingsProps) {
  const { randomSource, repeatBehavior, selectedCollectionIds: ids, primaryTvName } = view
  const isFair = repeatBehavior === 'fair-rotation'
  const chosen = collections.filter(({ id }) => ids.includes(String(id)))
  const toggle = (id: string) =>
    change({ selectedCollectionIds: ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id] })
  return (
    <>
      <Pills
        label="Artwork Source"
        options={sources}
        isChosen={(source) => source === randomSource}
        onChoose={(source) => change({ randomSource: source })}
      />
      <Pills
        label="Rotation Order"
        options={orders}
        isChosen={(order) => (order === 'fair-rotation') === isFair}
        onChoose={(order) => change({ repeatBehavior: order })}
      >
        <p className={styles.hint}>
          {isFair
            ? 'Shows every artwork once before any repeats.'
            : 'Picks at random each run — some may repeat before others show.'}
        </p>
      </Pills>
      {randomSource === 'tv-tracking' ? (
        <section>
          <h3 className={styles.label}>Current TV Artwork</h3>
          <p className={styles.hint}>
            Pick a random image directly from {primaryTvName || 'your primary TV'} when automation triggers.
          </p>
        </section>
      ) : (
        <CollectionCards
          label="Choose Collections"
          collections={collections}
          isChosen={(id) => ids.includes(id)}
          onChoose={toggle}
        />
      )}
      {randomSource !== 'tv-tracking' && chosen.length > 0 && (
        <section>
          <h3 className={styles.label}>
            Selected <span>{chosen.length === 1 ? '1 collection' : `${chosen.length} collections`}</span>
          </h3>
          <ul className={styles.chosen}>
            {chosen.map((collection) => (
              <li key={collection.id} style={tintOf(collection)}>
                {collection.emoji || defaultCollection.emoji} {collection.name}
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  )
}

function Sync({ view, collections, change }: StepSettingsProps) {
  return (
    <>
      <CollectionCards
        label="Choose A Collection"
        collections={collections}
        isChosen={(id) => id === view.collectionId}
        onChoose={(collectionId) => change({ collectionId })}
      />
      <label className={styles.box}>
        <input
          type="checkbox"
          checked={view.clearExisting}
          onChange={(event) => void confirmClearExisting(event.target.checked, change)}
        />
        Clear existing art on the TV before syncing
      </label>
    </>
  )
}

async function confirmClearExisting(isTicked: boolean, change: StepSettingsProps['change']): Promise<void> {
  const clearExisting =
    isTicked &&
    (await hostBridge.dialog.confirm({
      type: 'warning',
      title: 'Replace Current TV Art',
      message: 'Delete all current art on your TV?',
      detail:
        'This automation will remove everything currently stored in My Photos on your TV before syncing. This cannot be undone.',
      buttons: ['Cancel', 'Delete & Replace'],
      defaultId: 1,
      cancelId: 0,
    }))
  change({ clearExisting })
}

function SceneChoice({ view, scenes, tvs, change }: StepSettingsProps) {
  const byKey = useMemo(() => tvsByKey(tvs), [tvs])
  return (
    <section>
      <h3 className={styles.label}>Scene</h3>
      {scenes?.length === 0 ? (
        <p className={styles.hint}>No scenes yet. Save one from the Scenes page first.</p>
      ) : (
        <ul className={styles.scenes}>
          {scenes?.map((scene) => {
            const { id, name } = scene
            const isChosen = id === view.sceneId
            return (
              <li key={id}>
                <button
                  type="button"
                  aria-pressed={isChosen}
                  className={classes(styles.scene, isChosen && styles.chosenScene)}
                  onClick={() => change({ sceneId: id, sceneName: name })}
                >
                  <SceneCardWall scene={scene} tvsByKey={byKey} />
                  <span className={styles.sceneFoot}>
                    <span className={styles.sceneName} {...tooltipWhenCut(name)}>
                      <span aria-hidden>{sceneLook(scene).emoji}</span> {name}
                    </span>
                    {isChosen && <Check aria-hidden />}
                  </span>
                </button>
              </li>
            )
          })}
        </ul>
      )}
      <p className={styles.hint}>A scene goes to its own TVs, whatever this automation runs on.</p>
    </section>
  )
}

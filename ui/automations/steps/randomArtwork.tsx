import { Shuffle } from 'lucide-react'
import type { RandomArtworkStep } from '../../../shared/bridge/automations'
import { getCollectionDisplayImageCount } from '../../collections/collectionDisplayImages'
import { defaultCollection } from '../../collections/libraryRecords'
import type { CollectionsById } from '../../collections/userCollection'
import { buildImagePool } from '../form/artworkSnapshots'
import type { StepFormProps, StepType } from '../stepTypes'
import { CollectionCards, tintOf } from '../wizard/CollectionCards'
import { Pills } from '../wizard/Pills'
import styles from './steps.module.css'

type Params = RandomArtworkStep['params']

interface Settings {
  randomSource: NonNullable<Params['randomSource']>
  repeatBehavior: Params['repeatBehavior']
  collectionIds: string[]
}

export const randomArtwork: StepType<Params, Settings> = {
  icon: Shuffle,
  card: { title: 'Random Art', tooltip: 'Pick random artwork from selected collections.' },
  pill: { color: '#6ee7b7', label: 'Random Artwork' },
  read: ({ randomSource, repeatBehavior, collectionIds }) => ({
    randomSource: randomSource === 'tv-tracking' ? 'tv-tracking' : 'collections',
    repeatBehavior: repeatBehavior === 'fair-rotation' ? 'fair-rotation' : 'allow-repeat',
    collectionIds: Array.isArray(collectionIds) ? collectionIds.map(String) : [],
  }),
  Form: RandomArtworkForm,
  build({ randomSource, repeatBehavior, collectionIds }, { collections, primaryTvName }) {
    if (randomSource === 'tv-tracking') return { randomSource, tvName: primaryTvName || null, repeatBehavior }
    const chosen = chosenOf(collectionIds, collections)
    return {
      randomSource,
      collectionIds: chosen.map(({ id }) => String(id)),
      collectionNames: chosen.flatMap(({ name }) => name || []),
      imagePool: buildImagePool(chosen),
      repeatBehavior,
    }
  },
  describe({ repeatBehavior, randomSource, tvName, collectionNames = [] }) {
    const ending = repeatBehavior === 'fair-rotation' ? ' (fair rotation)' : ''
    if (randomSource === 'tv-tracking') {
      return `Random artwork already on ${tvName || 'your primary TV'}${ending}`
    }
    if (collectionNames.length === 0) return `Show random artwork${ending}`
    const from = collectionNames.length === 1 ? collectionNames[0] : `${collectionNames.length} collections`
    return `Random artwork from ${from}${ending}`
  },
  review({ randomSource, collectionIds }, { collections, primaryTvName }) {
    if (randomSource === 'tv-tracking') {
      return `show random artwork already on ${primaryTvName || 'your primary TV'}`
    }
    const chosen = chosenOf(collectionIds, collections)
    if (chosen.length === 0) return 'show random artwork'
    if (chosen.length === 1) return `show random artwork from ${chosen[0]!.name}`
    const { length } = buildImagePool(chosen)
    return `show random artwork from ${chosen.length} collections (${length} images)`
  },
  missing: ({ randomSource, collectionIds }) =>
    randomSource === 'collections' && collectionIds.length === 0 ? 'Choose at least one collection' : null,
  unavailable({ randomSource, collectionIds }, collections) {
    if (randomSource === 'tv-tracking' || collectionIds.length === 0) return null
    const chosen = chosenOf(collectionIds, collections)
    if (chosen.length === 0) return 'Those collections are not available yet'
    return chosen.some(getCollectionDisplayImageCount) ? null : 'Choose collections that have saved artwork'
  },
  isEmpty: ({ randomSource, collectionIds }, collections) =>
    randomSource === 'collections' && buildImagePool(chosenOf(collectionIds, collections)).length === 0,
  spreads: ({ randomSource }) => (randomSource === 'collections' ? ['different', 'same', 'split'] : []),
  followedCollections: ({ randomSource, collectionIds = [] }) =>
    randomSource === 'tv-tracking' ? [] : collectionIds.map(String),
}

const chosenOf = (ids: readonly string[], collections: CollectionsById) =>
  ids.flatMap((id) => collections.get(id) ?? [])

const sources = [
  { value: 'collections', label: 'Collections' },
  { value: 'tv-tracking', label: 'On Primary TV' },
]
const orders = [
  { value: 'allow-repeat', label: 'Shuffle' },
  { value: 'fair-rotation', label: 'Fair rotation' },
]

function RandomArtworkForm({ settings, collections, primaryTvName, change }: StepFormProps<Settings>) {
  const { randomSource, repeatBehavior, collectionIds: ids } = settings
  const chosen = [...collections.values()].filter(({ id }) => ids.includes(String(id)))
  const toggle = (id: string) =>
    change({ collectionIds: ids.includes(id) ? ids.filter((one) => one !== id) : [...ids, id] })
  return (
    <>
      <Pills
        label="Artwork Source"
        options={sources}
        isChosen={(source) => source === randomSource}
        onChoose={(source) => change({ randomSource: source as Settings['randomSource'] })}
      />
      <Pills
        label="Rotation Order"
        options={orders}
        isChosen={(order) => order === repeatBehavior}
        onChoose={(order) => change({ repeatBehavior: order as Settings['repeatBehavior'] })}
      >
        <p className={styles.hint}>
          {repeatBehavior === 'fair-rotation'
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
      {randomSource === 'collections' && chosen.length > 0 && (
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

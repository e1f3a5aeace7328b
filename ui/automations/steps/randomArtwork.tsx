import { Shuffle } from 'lucide-react'
import type { RandomArtworkStep } from '../../../shared/bridge/automations'
import { getCollectionDisplayImageCount } from '../../collections/records/collectionDisplayImages'
import { defaultCollection } from '../../collections/records/libraryRecords'
import type { CollectionsById } from '../../collections/userCollection'
import { artworkSnapshotsOfCollections } from '../form/makeArtworkSnapshot'
import type { StepFormProps, StepType } from '../stepTypes'
import { CollectionCards, collectionTintStyle } from '../wizard/CollectionCards'
import { Pills } from '../wizard/Pills'
import styles from './steps.module.css'

type Params = RandomArtworkStep['params']

interface Settings {
  randomSource: NonNullable<Params['randomSource']>
  repeatBehavior: Params['repeatBehavior']
  collectionIds: string[]
  /**
   * The parameters of the step as it was stored. For collections that can't be loaded now, the step keeps the names and
   * pictures in these parameters.
   */
  stored?: Params
}

export const randomArtwork: StepType<Params, Settings> = {
  icon: Shuffle,
  card: { title: 'Random Art', tooltip: 'Pick random artwork from selected collections.' },
  pill: { color: '#6ee7b7', label: 'Random Artwork' },
  read: (params) => ({
    randomSource: params.randomSource === 'tv-tracking' ? 'tv-tracking' : 'collections',
    repeatBehavior: params.repeatBehavior === 'fair-rotation' ? 'fair-rotation' : 'allow-repeat',
    collectionIds: Array.isArray(params.collectionIds) ? params.collectionIds.map(String) : [],
    stored: params as Params,
  }),
  Form: RandomArtworkForm,
  build(settings, { collections, isIncomplete, primaryTvName }) {
    const { randomSource, repeatBehavior, collectionIds } = settings
    if (randomSource === 'tv-tracking') return { randomSource, tvName: primaryTvName || null, repeatBehavior }
    const chosen = findLoadedCollections(collectionIds, collections)
    const unknown = isIncomplete ? findCollectionsNotLoaded(settings, collections) : nothing
    return {
      randomSource,
      collectionIds: [...chosen.map(({ id }) => String(id)), ...unknown.ids],
      collectionNames: [...chosen.flatMap(({ name }) => name || []), ...unknown.names],
      imagePool: [...artworkSnapshotsOfCollections(chosen), ...unknown.pictures],
      repeatBehavior,
    }
  },
  describe({ repeatBehavior, randomSource, tvName, collectionIds = [], collectionNames = [] }, collections) {
    const ending = repeatBehavior === 'fair-rotation' ? ' (fair rotation)' : ''
    if (randomSource === 'tv-tracking') {
      return `Random artwork already on ${tvName || 'your primary TV'}${ending}`
    }
    const current = collectionIds.flatMap((id) => collections.get(String(id))?.name ?? [])
    const names = current.length > 0 ? current : collectionNames
    if (names.length === 0) return `Show random artwork${ending}`
    const from = names.length === 1 ? names[0] : `${names.length} collections`
    return `Random artwork from ${from}${ending}`
  },
  review({ randomSource, collectionIds }, { collections, primaryTvName }) {
    if (randomSource === 'tv-tracking') {
      return `show random artwork already on ${primaryTvName || 'your primary TV'}`
    }
    const chosen = findLoadedCollections(collectionIds, collections)
    if (chosen.length === 0) return 'show random artwork'
    if (chosen.length === 1) return `show random artwork from ${chosen[0]!.name}`
    const { length } = artworkSnapshotsOfCollections(chosen)
    return `show random artwork from ${chosen.length} collections (${length} images)`
  },
  missing: ({ randomSource, collectionIds }) =>
    randomSource === 'collections' && collectionIds.length === 0 ? 'Choose at least one collection' : null,
  unavailable(settings, { collections, isIncomplete }) {
    const { randomSource, collectionIds } = settings
    if (randomSource === 'tv-tracking' || collectionIds.length === 0) return null
    if (isIncomplete && findCollectionsNotLoaded(settings, collections).ids.length > 0) return null
    const chosen = findLoadedCollections(collectionIds, collections)
    if (chosen.length === 0) return 'Those collections are not available yet'
    return chosen.some(getCollectionDisplayImageCount) ? null : 'Choose collections that have saved artwork'
  },
  isEmpty: (settings, { collections, isIncomplete }) =>
    settings.randomSource === 'collections' &&
    artworkSnapshotsOfCollections(findLoadedCollections(settings.collectionIds, collections)).length === 0 &&
    !(isIncomplete && findCollectionsNotLoaded(settings, collections).ids.length > 0),
  spreads: ({ randomSource }) => (randomSource === 'collections' ? ['different', 'same', 'split'] : []),
  collectionsWithStoredPictures: ({ randomSource, collectionIds = [] }) =>
    randomSource === 'tv-tracking' ? [] : collectionIds.map(String),
}

const findLoadedCollections = (ids: readonly string[], collections: CollectionsById) =>
  ids.flatMap((id) => collections.get(id) ?? [])

const nothing = { ids: [], names: [], pictures: [] }

/**
 * The chosen collections that couldn't be loaded: their ids, and the names and pictures that were stored in the step.
 */
function findCollectionsNotLoaded(
  { collectionIds, stored = {} as Params }: Settings,
  collections: CollectionsById,
) {
  const ids = collectionIds.filter((id) => !collections.has(id))
  return {
    ids,
    names: ids.flatMap((id) => stored.collectionNames?.[stored.collectionIds?.indexOf(id) ?? -1] ?? []),
    pictures: (stored.imagePool ?? []).filter(({ collectionId }) => ids.includes(String(collectionId))),
  }
}

const sources = [
  { value: 'collections', label: 'Collections' },
  { value: 'tv-tracking', label: 'On Primary TV' },
]
const orders = [
  { value: 'allow-repeat', label: 'Shuffle' },
  { value: 'fair-rotation', label: 'Fair rotation' },
]

function RandomArtworkForm({ settings, collections, tvName, change }: StepFormProps<Settings>) {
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
            Pick a random image directly from {tvName || 'your primary TV'} when automation triggers.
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
              <li key={collection.id} style={collectionTintStyle(collection)}>
                {collection.emoji || defaultCollection.emoji} {collection.name}
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  )
}

import { useEffect, useMemo, useRef, useState } from 'react'
import { Frame } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { isSameOriginal } from '../../../shared/artwork/sameOriginal'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import { getArtworkStableId } from '../../../shared/automations/automationPictures'
import type { ArtworkSnapshot, SpecificArtworkStep } from '../../../shared/bridge/automations'
import { ArtGrid } from '../../browse/grid/ArtGrid'
import { getCollectionDisplayImages } from '../../collections/records/collectionDisplayImages'
import type { CollectionsById, UserCollection } from '../../collections/userCollection'
import { thumbnailSrc } from '../../window/imageUrls'
import { makeArtworkSnapshot } from '../form/makeArtworkSnapshot'
import type { StepFormProps, StepType } from '../stepTypes'
import { CollectionCards } from '../wizard/CollectionCards'
import styles from './steps.module.css'

interface Settings {
  collectionId: string
  artwork: ArtworkSnapshot | null
}

export const specificArtwork: StepType<SpecificArtworkStep['params'], Settings> = {
  icon: Frame,
  card: { title: 'Specific Artwork', tooltip: 'Show one chosen artwork.' },
  pill: { color: '#7dd3fc', label: 'Specific Artwork' },
  read: ({ collectionId, artwork }) => ({
    collectionId: String(collectionId || ''),
    artwork: (artwork as ArtworkSnapshot | undefined) ?? null,
  }),
  Form: SpecificArtworkForm,
  build(settings, { collections }) {
    const { collectionId } = settings
    const artwork = chosenArtworkWithCurrentData(settings, collections)
    return {
      collectionId,
      collectionName: collections.get(collectionId)?.name || artwork?.collectionName || null,
      // Null if no artwork is chosen. The host refuses to store a step without an artwork.
      artwork: artwork as ArtworkSnapshot,
    }
  },
  describe: ({ artwork, collectionId, collectionName }, collections) =>
    `Show ${artworkText(artwork, collections.get(String(collectionId))?.name || collectionName)}`,
  review: (settings, { collections }) =>
    `show ${artworkText(chosenArtworkWithCurrentData(settings, collections), collections.get(settings.collectionId)?.name)}`,
  missing: ({ collectionId, artwork }) =>
    !collectionId
      ? 'Choose a collection first'
      : !getArtworkStableId(artwork)
        ? 'Choose the artwork to display'
        : null,
  // The artwork itself may be missing from its collection: a catalogue picture can be downloaded again, and the file of
  // a removed photo stays as long as an automation shows it.
  unavailable: ({ collectionId }, { collections, isIncomplete }) =>
    collectionId && !collections.has(collectionId) && !isIncomplete
      ? 'That collection is not available yet'
      : null,
  spreads: () => ['split', 'same'],
  picture: ({ artwork, collectionId }, collections) =>
    artwork &&
    (findInCollection(artwork, collections.get(String(collectionId))) ?? artworkFromRecord(artwork)),
  collectionsWithStoredPictures: ({ collectionId }) => [String(collectionId)],
}

/** Returns the chosen picture with its current data, or with the stored data if it was removed from the collection. */
function chosenArtworkWithCurrentData(
  { collectionId, artwork }: Settings,
  collections: CollectionsById,
): ArtworkSnapshot | null {
  const collection = collections.get(collectionId)
  const chosen = artwork && (findInCollection(artwork, collection) ?? artworkFromRecord(artwork))
  return chosen && makeArtworkSnapshot(chosen, collection)
}

/**
 * Finds the chosen picture in its collection. If the picture was saved again, it has a new id, and is found by its id
 * in the catalogue.
 */
function findInCollection(
  artwork: ArtworkSnapshot,
  collection: UserCollection | undefined,
): Artwork | undefined {
  const images = getCollectionDisplayImages(collection)
  const snapshotOf = (image: Artwork) => makeArtworkSnapshot(image, collection)
  const id = getArtworkStableId(artwork)
  const { original, variantKey } = artworkFromRecord(artwork)
  return (
    images.find((image) => getArtworkStableId(snapshotOf(image)) === id) ??
    images.find(
      (image) => isSameOriginal(image.original, original) && (image.variantKey || undefined) === variantKey,
    )
  )
}

function artworkText(artwork: { title?: string | null } | null, collectionName?: string | null): string {
  const title = artwork?.title
  if (title) return collectionName ? `${title} from ${collectionName}` : title
  return collectionName ? `artwork from ${collectionName}` : 'specific artwork'
}

function SpecificArtworkForm({ settings, collections, change }: StepFormProps<Settings>) {
  const collection = collections.get(settings.collectionId)
  return (
    <>
      <CollectionCards
        label="Choose A Collection"
        collections={collections}
        isChosen={(id) => id === settings.collectionId}
        onChoose={(collectionId) => change({ collectionId, artwork: null })}
      />
      {collection && (
        <ArtworkChoice
          collection={collection}
          chosen={settings.artwork}
          onChoose={(artwork) => change({ artwork })}
        />
      )}
    </>
  )
}

interface ArtworkChoiceProps {
  collection: UserCollection
  chosen: ArtworkSnapshot | null
  onChoose(artwork: ArtworkSnapshot): void
}

function ArtworkChoice({ collection, chosen, onChoose }: ArtworkChoiceProps) {
  const images = useMemo(() => getCollectionDisplayImages(collection), [collection])
  // The picture that was chosen when the page opened comes first, so that nobody has to search for it. The order stays
  // the same while the user chooses another one.
  const [firstChosen] = useState(chosen)
  const sorted = useMemo(() => {
    const first = firstChosen && findInCollection(firstChosen, collection)
    return first ? [first, ...images.filter((image) => image !== first)] : images
  }, [firstChosen, collection, images])
  const chosenId = getArtworkStableId(chosen)
  const section = useRef<HTMLElement>(null)
  // Scrolls to the pictures. In a low window, they would be hidden below the collections.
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
          hasSmallTiles
          showCollectionStatus={false}
          images={sorted}
          getImageUrl={thumbnailSrc}
          getNote={(image) => image.title || image.username || `Artwork ${images.indexOf(image) + 1}`}
          isSelected={(image) => getArtworkStableId(makeArtworkSnapshot(image, collection)) === chosenId}
          onSelect={(_modifiers, image) => onChoose(makeArtworkSnapshot(image, collection))}
        />
      )}
    </section>
  )
}

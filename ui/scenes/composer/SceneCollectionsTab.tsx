import { useState } from 'react'
import { ChevronLeft } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { LIBRARY_AWAY_MESSAGE } from '../../../shared/bridge/library'
import { ArtGrid } from '../../browse/grid/ArtGrid'
import {
  getCollectionCoverThumbnail,
  getCollectionDisplayImages,
} from '../../collections/records/collectionDisplayImages'
import { collectionBackground } from '../../collections/form/collectionLook'
import { defaultCollection } from '../../collections/records/libraryRecords'
import { filterPickableCollections } from '../../collections/pickableCollections'
import {
  pictureCountToShow,
  isNotFullyLoaded,
  notFullyLoadedMessage,
} from '../../collections/records/notFullyLoaded'
import type { UserCollection } from '../../collections/userCollection'
import { useHasLoadFailed } from '../../collections/useHasLoadFailed'
import { useReadCollectionAgain } from '../../collections/screen/useReadCollectionAgain'
import { Button } from '../../parts/Button'
import { Picture } from '../../parts/Picture'
import { Spinner } from '../../parts/Spinner'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { thumbnailSrc } from '../../window/imageUrls'
import { useStoreState } from '../../appStore'
import styles from './SceneArtPicker.module.css'

/** Lists the user's collections, or the pictures of the collection that was opened. */
export function SceneCollectionsTab({ onChoose }: { onChoose(image: Artwork): void }) {
  const all = useStoreState((state) => state.userCollections.collections)
  const collections = filterPickableCollections(all)
  const [openId, setOpenId] = useState<string | null>(null)
  const open = collections.find(({ id }) => String(id) === openId)

  if (open) {
    const images = getCollectionDisplayImages(open)
    return (
      <>
        <Button
          small
          variant="quiet"
          icon={<ChevronLeft />}
          className={styles.back}
          onClick={() => setOpenId(null)}
        >
          {open.name}
        </Button>
        {images.length === 0 ? (
          <SpinnerOrWhyNoImages collection={open} />
        ) : (
          <ArtGrid
            pickOnly
            images={images}
            getImageUrl={thumbnailSrc}
            showCollectionStatus={false}
            onSelect={(_event, image) => onChoose(image)}
          />
        )}
      </>
    )
  }
  if (collections.length === 0) return <p className={styles.note}>You don&apos;t have any collections yet.</p>
  return (
    <ul className={styles.collections}>
      {collections.map((collection) => {
        const cover = getCollectionCoverThumbnail(collection)
        const color = collection.color || defaultCollection.color
        return (
          <li key={collection.id}>
            <button
              type="button"
              style={{ background: collectionBackground(color) }}
              onClick={() => setOpenId(String(collection.id))}
              {...nameTooltipAttributes(collection.name)}
            >
              <Picture src={cover} alt="" aspect={16 / 9} />
              <span className={styles.collection}>
                <span aria-hidden>{collection.emoji || defaultCollection.emoji}</span>
                <span className={styles.name}>{collection.name}</span>
                <span className={styles.count}>{pictureCountToShow(collection)}</span>
              </span>
            </button>
          </li>
        )
      })}
    </ul>
  )
}

function SpinnerOrWhyNoImages({ collection }: { collection: UserCollection }) {
  const { isReading } = useReadCollectionAgain(collection)
  if (useHasLoadFailed(collection)) return <p className={styles.note}>{notFullyLoadedMessage}</p>
  if (isReading || isNotFullyLoaded(collection)) return <Spinner label="Loading images" size={28} />
  return (
    <p className={styles.note}>
      {collection.isLibraryAway ? LIBRARY_AWAY_MESSAGE : 'This collection is empty.'}
    </p>
  )
}

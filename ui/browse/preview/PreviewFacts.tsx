import { useEffect, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import { artistOf, creationDateOf, shownTitleOrUsernameOf } from '../../../shared/artwork/artworkReaders'
import type { Size } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { Tag } from '../../parts/Tag'
import { detailsOf, isFileOfOwnPhoto, sourceNameOf, tagsOf } from './pictureFacts'
import styles from './PreviewFacts.module.css'

/** The facts that the preview shows below the title: artist, year, source, details and tags. */
export function PreviewFacts({ image }: { image: Artwork }) {
  const artist = artistOf(image)
  // If the picture has no title, the dialog's heading is already the artist's name, so it isn't repeated here.
  const isTitle = artist === shownTitleOrUsernameOf(image)
  const created = creationDateOf(image)
  const source = sourceNameOf(image)
  const details = detailsOf(image, useOwnPhotoSize(image))
  return (
    <div className={styles.facts}>
      {artist && !isTitle && <p className={styles.artist}>{artist}</p>}
      {created && <p>{created}</p>}
      {source && <Tag>{source}</Tag>}
      {details.length > 0 && (
        <section>
          <h3>Details</h3>
          <dl>
            {details.map(([label, text]) => (
              <div key={label}>
                <dt>{label}</dt>
                <dd>{text}</dd>
              </div>
            ))}
          </dl>
        </section>
      )}
      <Tags tags={tagsOf(image)} />
    </div>
  )
}

/** The size in pixels. Null until it is known, and for pictures that aren't the user's own photos. */
function useOwnPhotoSize(image: Artwork): Size | null {
  const path = isFileOfOwnPhoto(image) ? image.localPath : null
  const [size, setSize] = useState<Size | null>(null)
  useEffect(() => {
    if (path) hostBridge.image.getDimensions(path).then(setSize, () => {})
  }, [path])
  return size
}

const fewTags = 3

function Tags({ tags }: { tags: string[] }) {
  const [areAllShown, setAllShown] = useState(false)
  const more = tags.length - fewTags
  if (tags.length === 0) return null
  return (
    <section>
      <h3>Tags</h3>
      <div className={styles.tags}>
        {(areAllShown ? tags : tags.slice(0, fewTags)).map((tag, place) => (
          <Tag key={place}>{tag}</Tag>
        ))}
        {more > 0 && !areAllShown && (
          <Button small variant="quiet" onClick={() => setAllShown(true)}>
            +{more} more
          </Button>
        )}
      </div>
    </section>
  )
}

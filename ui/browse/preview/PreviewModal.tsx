import { useEffect, useState } from 'react'
import { Download, Plus } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { artistOf, creationDateOf, shownTitleOrUsernameOf } from '../../../shared/artwork/artworkReaders'
import type { Size } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { Picture } from '../../parts/Picture'
import { Tag } from '../../parts/Tag'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { editableRecipeOf } from '../../send/framing/pictureRecipes'
import { thumbnailSrcAvoidingProxy, largePictureSrc } from '../../window/imageUrls'
import { TvScreenIcon } from '../grid/tile/TvScreenIcon'
import { FramedPicture } from './FramedPicture'
import { detailsOf, isFileOfOwnPhoto, sourceNameOf, tagsOf } from './pictureFacts'
import styles from './PreviewModal.module.css'

interface PreviewModalProps {
  isOpen: boolean
  image: Artwork | null
  onClose(): void
  /** For each of the following callbacks that is given, the dialog has a button. */
  onDownload?(image: Artwork): void
  onSendToTV?(image: Artwork): void
  onAddToCollection?(image: Artwork): void
}

/** Shows an artwork in a large size, with the known facts about it. */
export function PreviewModal({ isOpen, image, onClose, ...actions }: PreviewModalProps) {
  const title = (image && shownTitleOrUsernameOf(image)) ?? 'Image Preview'
  const recipe = editableRecipeOf(image)
  return (
    <Dialog
      isOpen={isOpen && image !== null}
      title={title}
      onClose={onClose}
      beside={
        image &&
        (recipe ? (
          <FramedPicture key={image.id} image={image} recipe={recipe} alt={title} />
        ) : (
          <Picture
            src={largePictureSrc(image)}
            preview={thumbnailSrcAvoidingProxy(image)}
            alt={title}
            fit="contain"
            eager
            className={styles.picture}
          />
        ))
      }
      actions={image && <Actions image={image} onClose={onClose} {...actions} />}
    >
      {image && <Facts key={[image.id, image.original?.id].join()} image={image} />}
    </Dialog>
  )
}

function Actions({
  image,
  onClose,
  onDownload,
  onSendToTV,
  onAddToCollection,
}: Omit<PreviewModalProps, 'isOpen'> & { image: Artwork }) {
  const act = (action: (image: Artwork) => void) => {
    action(image)
    onClose()
  }
  return (
    <div role="group" aria-label="Image actions" className={styles.actions}>
      {onDownload && (
        <Button icon={<Download />} onClick={() => act(onDownload)} {...tooltipAttributes('Download')}>
          Download
        </Button>
      )}
      {onSendToTV && (
        <Button
          variant="primary"
          icon={<TvScreenIcon />}
          onClick={() => act(onSendToTV)}
          {...tooltipAttributes('Choose a TV or wall')}
        >
          Send to…
        </Button>
      )}
      {onAddToCollection && (
        <Button
          icon={<Plus />}
          onClick={() => act(onAddToCollection)}
          {...tooltipAttributes('Add to collection')}
        >
          Add to Collection
        </Button>
      )}
    </div>
  )
}

function Facts({ image }: { image: Artwork }) {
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

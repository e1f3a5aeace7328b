import { Download, Plus } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { shownTitleOrUsernameOf } from '../../../shared/artwork/artworkReaders'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { Picture } from '../../parts/Picture'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { editableRecipeOf } from '../../send/framing/pictureRecipes'
import { thumbnailSrcAvoidingProxy, largePictureSrc } from '../../window/imageUrls'
import { TvScreenIcon } from '../grid/tile/TvScreenIcon'
import { FramedPicture } from './FramedPicture'
import { PreviewFacts } from './PreviewFacts'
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
      {image && <PreviewFacts key={[image.id, image.original?.id].join()} image={image} />}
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

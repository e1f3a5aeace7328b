import { Download, Plus, Tv } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { artistOf, shownTitleOf } from '../../../shared/artworkReaders'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { Picture } from '../../parts/Picture'
import { useSendTo } from '../../send/sendTo/useSendTo'
import { previewUrlOf } from './previewUrl'

interface PreviewModalProps {
  isOpen: boolean
  image: Artwork | null
  onClose(): void
  /** An action without a callback isn't offered. */
  onDownload?(image: Artwork): void
  /** Called when the TV has been chosen. */
  onSendToTV?(image: Artwork): void
  onAddToCollection?(image: Artwork): void
}

/** One artwork large, with what is known about it. */
export function PreviewModal({
  isOpen,
  image,
  onClose,
  onDownload,
  onSendToTV,
  onAddToCollection,
}: PreviewModalProps) {
  const { chooseAndSend } = useSendTo()
  const title = (image && shownTitleOf(image)) ?? 'Image Preview'
  const act = (action: (image: Artwork) => void) => {
    if (!image) return
    action(image)
    onClose()
  }
  const send = async () => {
    if (image && (await chooseAndSend([image], { onSendToTv: () => onSendToTV?.(image) }))) onClose()
  }
  return (
    <Dialog
      isOpen={isOpen && image !== null}
      size="large"
      title={title}
      onClose={onClose}
      actions={
        <>
          {onDownload && (
            <Button icon={<Download />} onClick={() => act(onDownload)}>
              Download
            </Button>
          )}
          {onSendToTV && (
            <Button icon={<Tv />} onClick={() => void send()}>
              Send to…
            </Button>
          )}
          {onAddToCollection && (
            <Button icon={<Plus />} onClick={() => act(onAddToCollection)}>
              Add to Collection
            </Button>
          )}
        </>
      }
    >
      {image && (
        <>
          <Picture src={previewUrlOf(image)} alt={title} aspect={16 / 9} fit="contain" eager />
          <p>{artistOf(image)}</p>
        </>
      )}
    </Dialog>
  )
}

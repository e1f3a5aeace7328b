import type { Artwork } from '../../../../shared/artwork'
import type { Orientation } from '../../../../shared/bridge/pictures'
import type { WindowTv } from '../../../window/savedTvs'
import type { ImageAdjustment } from '../adjustment'
import { useSingleSend } from '../../sending/useSingleSend'
import { AutomaticRun } from './AutomaticRun'
import { PictureChoice } from './PictureChoice'
import { PictureProcessing } from './PictureProcessing'

/** A picture that an import has chosen a look for. */
export type StagedArtwork = Artwork & { adjustment?: ImageAdjustment | null }

export interface CropAdjustModalProps {
  isOpen: boolean
  image: StagedArtwork | null
  /** Without the editor: the picture is made at once, as it was staged. */
  autoCrop?: boolean
  /** Gets the picture. Without one it is only saved. */
  tv?: WindowTv | null
  /** The caller adds the result to a collection and tells so. */
  saveToCollection?: boolean
  /** A sent picture isn't kept on this computer. */
  tempOnlyTvSend?: boolean
  onClose(): void
  /** After a mere send both are null. */
  onComplete?(savedPath: string | null, artwork: Artwork | null): void
  /** Goes on without this picture. It may have been saved all the same, before its way to the TV failed. */
  onSkip?(savedPath: string | null, artwork: Artwork | null): void
  /** The picture was meant for the TV, but isn't there. Called before `onComplete` or `onSkip`. */
  onNotSent?(): void
  /** The picture's place in a sequence, from 0. */
  currentIndex?: number
  totalCount?: number
  initialAdjustment?: ImageAdjustment | null
  /** Only the choice is wanted. The caller closes the dialog. */
  onApply?: ((adjustment: ImageAdjustment, options: { matForAll: boolean }) => void) | null
  forcedOrientation?: Orientation | null
}

export interface OpenedPicture extends Omit<CropAdjustModalProps, 'isOpen'> {
  image: StagedArtwork
  sendOnCard: ReturnType<typeof useSingleSend>['sendPreparedImageToTV']
}

/** Decides how one picture will look on the Frame, and makes, saves and sends it. */
export function CropAdjustModal({ isOpen, image, ...rest }: CropAdjustModalProps) {
  // Here, so that a send keeps its card when the dialog has been closed.
  const { sendPreparedImageToTV } = useSingleSend()
  if (!isOpen || !image) return null
  const opened = { ...rest, image, sendOnCard: sendPreparedImageToTV }
  if (rest.onApply) return <PictureChoice {...opened} onApply={rest.onApply} />
  return rest.autoCrop ? <AutomaticRun {...opened} /> : <PictureProcessing {...opened} />
}

import type { Artwork } from '../../../../shared/artwork'
import type { Orientation } from '../../../../shared/bridge/pictures'
import type { WindowTv } from '../../../window/savedTvs'
import type { ImageAdjustment } from '../adjustment'
import { useSingleSend } from '../../sending/useSingleSend'
import { AutomaticRun } from './AutomaticRun'
import { PictureChoice } from './PictureChoice'
import { PictureProcessing } from './PictureProcessing'

/** A picture, with the adjustment that the user has chosen during an import. */
export type StagedArtwork = Artwork & { adjustment?: ImageAdjustment | null }

export interface CropAdjustModalProps {
  isOpen: boolean
  image: StagedArtwork | null
  /** Makes the picture immediately, without showing the editor. */
  autoCrop?: boolean
  /** The TV that the picture is sent to. Without a TV, the picture is only saved. */
  tv?: WindowTv | null
  /** The caller adds the result to a collection and shows the message about it. */
  saveToCollection?: boolean
  /** The picture is sent without being saved on this computer. */
  tempOnlyTvSend?: boolean
  onClose(): void
  /** `savedPath` is null if the picture wasn't saved. With `tempOnlyTvSend`, `artwork` is null too. */
  onComplete?(savedPath: string | null, artwork: Artwork | null): void
  /**
   * Called if the user skips the picture. Both arguments are null, unless the picture was saved before the send failed.
   */
  onSkip?(savedPath: string | null, artwork: Artwork | null): void
  /** Called before `onComplete` or `onSkip` if the picture couldn't be sent. */
  onNotSent?(): void
  /** The index of the picture in an import, starting at 0. */
  currentIndex?: number
  totalCount?: number
  initialAdjustment?: ImageAdjustment | null
  /** If given, the dialog makes no picture, but calls this with the adjustment. The caller closes the dialog. */
  onApply?: ((adjustment: ImageAdjustment, options: { matForAll: boolean }) => void) | null
  forcedOrientation?: Orientation | null
}

export interface OpenedPicture extends Omit<CropAdjustModalProps, 'isOpen'> {
  image: StagedArtwork
  sendOnCard: ReturnType<typeof useSingleSend>['sendPreparedImageToTV']
}

/** The dialog in which one picture is framed. Without `onApply`, it also makes the picture, and saves or sends it. */
export function CropAdjustModal({ isOpen, image, ...rest }: CropAdjustModalProps) {
  // Called before the early return, so that a send keeps its progress card after the dialog has closed.
  const { sendPreparedImageToTV } = useSingleSend()
  if (!isOpen || !image) return null
  const opened = { ...rest, image, sendOnCard: sendPreparedImageToTV }
  if (rest.onApply) return <PictureChoice {...opened} onApply={rest.onApply} />
  return rest.autoCrop ? <AutomaticRun {...opened} /> : <PictureProcessing {...opened} />
}

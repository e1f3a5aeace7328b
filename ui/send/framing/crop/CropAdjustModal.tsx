import type { Artwork } from '../../../../shared/artwork'
import type { Orientation } from '../../../../shared/bridge/pictures'
import type { WindowTv } from '../../../window/savedTvs'
import type { ImageAdjustment } from '../adjustment'
import { CropOnlyDialog } from './CropOnlyDialog'
import { CropAndSendDialog } from './CropAndSendDialog'

interface CommonProps {
  isOpen: boolean
  image: Artwork | null
  onClose(): void
  initialAdjustment?: ImageAdjustment | null
  forcedOrientation?: Orientation | null
}

/** The props of a dialog in which the user only chooses how the picture looks. */
interface ChoiceProps {
  /** The caller closes the dialog. */
  onApply(adjustment: ImageAdjustment, options: { matForAll: boolean }): void
}

/** The props of a dialog in which the user also orders the picture to be saved or sent. */
interface SendProps {
  onApply?: undefined
  /** The TV that the picture can be sent to. Without a TV, it can only be saved. */
  tv?: WindowTv | null
  /** The saved picture is added to a collection. */
  saveToCollection?: boolean
  /** The picture is sent without being saved on this computer. */
  tempOnlyTvSend?: boolean
  /**
   * Called once the TV is connected. The TV is null if the user only wants to save the picture. The caller closes the
   * dialog, and makes the picture.
   */
  onSendOrSave(adjustment: ImageAdjustment, tv: WindowTv | null): void
}

export type CropAdjustModalProps = CommonProps & (ChoiceProps | SendProps)

export type OpenedPicture<Props> = Omit<CommonProps, 'isOpen'> & { image: Artwork } & Props
export type CropOnlyProps = OpenedPicture<ChoiceProps>
export type CropAndSendProps = OpenedPicture<SendProps>

/** The dialog in which one picture is framed. */
export function CropAdjustModal({ isOpen, image, ...rest }: CropAdjustModalProps) {
  if (!isOpen || !image) return null
  return rest.onApply ? (
    <CropOnlyDialog {...rest} image={image} />
  ) : (
    <CropAndSendDialog {...rest} image={image} />
  )
}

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

/** The props of a crop dialog that only returns how the picture should be framed. */
interface ChoiceProps {
  /**
   * Called with the user's choices. The caller must close the dialog. `matForAll` is true if the user has clicked "Use
   * Mat for All", so that all photos of an import get this mat.
   */
  onApply(adjustment: ImageAdjustment, options: { matForAll: boolean }): void
}

/** The props of a crop dialog with buttons that save the picture or send it to a TV. */
interface SendProps {
  onApply?: undefined
  /** The TV that the picture can be sent to. Without a TV, it can only be saved. */
  tv?: WindowTv | null
  /** True if the saved picture is added to a collection. */
  saveToCollection?: boolean
  /** True if the picture is sent without being saved on this computer. */
  tempOnlyTvSend?: boolean
  /**
   * Called with the user's choices and the TV, after the TV has connected. The TV is null if the picture is only saved.
   * The caller closes the dialog, and then renders the picture and saves or sends it.
   */
  onSendOrSave(adjustment: ImageAdjustment, tv: WindowTv | null): void
}

export type CropAdjustModalProps = CommonProps & (ChoiceProps | SendProps)

export type OpenedPicture<Props> = Omit<CommonProps, 'isOpen'> & { image: Artwork } & Props
export type CropOnlyProps = OpenedPicture<ChoiceProps>
export type CropAndSendProps = OpenedPicture<SendProps>

/** The dialog in which the user chooses a picture's crop, mat and background. */
export function CropAdjustModal({ isOpen, image, ...rest }: CropAdjustModalProps) {
  if (!isOpen || !image) return null
  return rest.onApply ? (
    <CropOnlyDialog {...rest} image={image} />
  ) : (
    <CropAndSendDialog {...rest} image={image} />
  )
}

import type { Artwork } from '../../../shared/artwork'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { WindowTv } from '../../window/savedTvs'
import type { ChosenCollection } from './collectionAdditions'
import type { PictureFraming } from './makePanelFile'

/** Where the user wants to send and save pictures. */
export interface Destination {
  /** The TV that gets the pictures. Null if they are only saved. */
  tv: WindowTv | null
  /** The collection that the saved pictures are added to. Missing or null if they are added to no collection. */
  collection?: ChosenCollection | null
}

/** What the user has chosen to do with one or more pictures. `deliver` does it. */
export interface Delivery extends Destination {
  pictures: readonly PictureToDeliver[]
  /** True if the pictures are sent without being saved on this computer. */
  isSendOnly?: boolean
  /** True if the pictures are sent even if the TV has them already. */
  isAgain?: boolean
  /** Used if the TV's orientation isn't known. By default, this is the orientation in the settings. */
  orientation?: Orientation | null
  /**
   * True if the pictures wait for earlier batches, and messages say how many of them were sent. By default, this is
   * true for more than one picture.
   */
  isBatch?: boolean
  /** True if the user can cancel the batch. */
  canCancel?: boolean
}

export interface PictureToDeliver {
  image: Artwork
  /** The default is `fitted`: usually, the picture is cropped to fill the screen. */
  framing?: PictureFraming
}

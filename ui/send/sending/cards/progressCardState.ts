import { action, type Action } from 'easy-peasy'
import type { Orientation } from '../../../../shared/bridge/pictures'
import type { WindowTv } from '../../../window/savedTvs'

/** What the progress card shows while Orvella saves or sends one picture or a batch. */
export interface ImageProgressFields {
  mode: 'single-send' | 'batch' | null
  isProcessing: boolean
  /** The number of the current picture, starting at 1. */
  currentImage: number
  totalImages: number
  currentStep: string
  /** The TV that gets the pictures. Null if they are only saved. */
  tv: WindowTv | null
  /** The thumbnail of the current picture, shown until `previewUrl` has loaded. */
  thumbnailUrl: string | null
  previewUrl: string | null
  orientation: Orientation
  /** True if the TV already had the picture. */
  alreadyThere: boolean
  /**
   * Why some or all pictures couldn't be sent or saved. Empty if no reason is known, and null if nothing has failed.
   */
  error: string | null
  /**
   * Shown instead of the usual heading, for example "2 of 3 sent to" if a picture has failed. Null for the usual one.
   */
  heading: string | null
  /** Stops waiting for the TV, or stops the work after the current picture. Null if the user can't stop it now. */
  onCancel: (() => void) | null
}

export interface ImageProgress extends ImageProgressFields {
  setProgress: Action<ImageProgress, Partial<ImageProgressFields>>
  reset: Action<ImageProgress>
}

export const idleProgress: ImageProgressFields = {
  mode: null,
  isProcessing: false,
  currentImage: 0,
  totalImages: 0,
  currentStep: '',
  tv: null,
  thumbnailUrl: null,
  previewUrl: null,
  orientation: 'landscape',
  alreadyThere: false,
  error: null,
  heading: null,
  onCancel: null,
}

export const createProgressCardState = (): ImageProgress => ({
  ...idleProgress,
  setProgress: action((state, fields) => void Object.assign(state, fields)),
  reset: action((state) => void Object.assign(state, idleProgress)),
})

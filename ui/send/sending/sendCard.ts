import type { ImageProgressFields } from '../../window/store/imageProgress'
import { appStore } from '../../window/store/appStore'

export const isBatchOnCard = () => appStore.getState().imageProgress.mode === 'batch'

/**
 * What the window shows of one send. There is one card: the newest send has it, and an earlier one goes on without. A
 * batch keeps it from its beginning to its end; what is sent beside it has none.
 */
export class SendCard {
  private static shown: SendCard | null = null
  private fields: Partial<ImageProgressFields> = {}

  constructor() {
    if (!isBatchOnCard()) SendCard.shown = this
  }

  /** The card tells of this send now. */
  get isShown(): boolean {
    return SendCard.shown === this
  }

  get preview(): Pick<Partial<ImageProgressFields>, 'previewUrl' | 'orientation'> {
    const { previewUrl, orientation } = this.fields
    return { previewUrl, orientation }
  }

  show(fields: Partial<ImageProgressFields>): void {
    Object.assign(this.fields, fields)
    if (!this.isShown) return
    const single = { mode: 'single-send', totalImages: 1, currentImage: 0 } as const
    appStore.getActions().imageProgress.setProgress({ ...single, ...fields })
  }

  /** For good. */
  close(): void {
    if (!this.isShown) return
    SendCard.shown = null
    const { imageProgress } = appStore.getState()
    if (imageProgress.mode === 'single-send') appStore.getActions().imageProgress.reset()
  }

  /** Whoever has it goes on without it. */
  static takeForBatch(fields: Pick<ImageProgressFields, 'totalImages' | 'tvName'>): void {
    SendCard.shown = null
    const { reset, setProgress } = appStore.getActions().imageProgress
    reset()
    setProgress({ ...fields, mode: 'batch', isProcessing: true, currentStep: 'Starting...' })
  }
}

import type { ImageProgressFields } from '../../window/store/imageProgress'
import { appStore } from '../../window/store/appStore'

export const isBatchOnCard = () => appStore.getState().imageProgress.mode === 'batch'

/**
 * The progress of one send on the window's only progress card. The card shows the newest send; earlier ones continue
 * without a card. A batch keeps the card until its end, so single sends during a batch have none.
 */
export class SendCard {
  private static shown: SendCard | null = null
  private fields: Partial<ImageProgressFields> = {}

  constructor() {
    if (!isBatchOnCard()) SendCard.shown = this
  }

  /** Whether the card shows this send now. */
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

  close(): void {
    if (!this.isShown) return
    SendCard.shown = null
    const { imageProgress } = appStore.getState()
    if (imageProgress.mode === 'single-send') appStore.getActions().imageProgress.reset()
  }

  /** Gives the card to a batch. The send that had it continues without a card. */
  static takeForBatch(fields: Pick<ImageProgressFields, 'totalImages' | 'tvName'>): void {
    SendCard.shown = null
    const { reset, setProgress } = appStore.getActions().imageProgress
    reset()
    setProgress({ ...fields, mode: 'batch', isProcessing: true, currentStep: 'Starting...' })
  }
}

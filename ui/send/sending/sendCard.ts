import { idleProgress, type ImageProgressFields } from '../../window/store/imageProgress'
import { appStore } from '../../window/store/appStore'

export const isBatchOnCard = () => appStore.getState().imageProgress.mode === 'batch'

/**
 * The progress card of one send. The window has room for one card and shows the newest. When that one closes, the one
 * before it is visible again. A batch covers all other cards until its end.
 */
export class SendCard {
  /** All cards that aren't closed yet, the newest last. */
  private static readonly open: SendCard[] = []
  private fields: Partial<ImageProgressFields> = {}

  constructor() {
    SendCard.open.push(this)
  }

  /** Whether the window shows this card now. */
  get isShown(): boolean {
    return !isBatchOnCard() && SendCard.open.at(-1) === this
  }

  get preview(): Pick<Partial<ImageProgressFields>, 'previewUrl' | 'orientation'> {
    const { previewUrl, orientation } = this.fields
    return { previewUrl, orientation }
  }

  show(fields: Partial<ImageProgressFields>): void {
    Object.assign(this.fields, fields)
    if (this.isShown) SendCard.draw()
  }

  close(): void {
    const place = SendCard.open.indexOf(this)
    if (place < 0) return
    const { isShown } = this
    SendCard.open.splice(place, 1)
    if (isShown) SendCard.draw()
  }

  /** Shows the newest card, or none. */
  private static draw(): void {
    const newest = SendCard.open.at(-1)
    const { reset, setProgress } = appStore.getActions().imageProgress
    if (!newest) return reset()
    const single = { mode: 'single-send', totalImages: 1 } as const
    setProgress({ ...idleProgress, ...single, ...newest.fields })
  }

  static showBatch(fields: Partial<ImageProgressFields>): void {
    const start = { mode: 'batch', isProcessing: true, currentStep: 'Starting...' } as const
    appStore.getActions().imageProgress.setProgress({ ...idleProgress, ...start, ...fields })
  }

  static closeBatch(): void {
    SendCard.draw()
  }
}

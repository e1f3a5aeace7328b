import { idleProgress, type ImageProgressFields } from '../../store/imageProgress'
import { appStore } from '../../appStore'

export const isBatchCardShown = () => appStore.getState().imageProgress.mode === 'batch'

/**
 * The progress card of a single send or of a batch. The window shows only one of the open cards: that of a finished
 * batch, or else that of the newest batch, or else that of the newest single send. When the visible card closes, the
 * next one appears.
 */
export class SendCard {
  /** All cards that aren't closed yet, the newest last. */
  private static readonly open: SendCard[] = []
  private fields: Partial<ImageProgressFields> = {}

  constructor(private readonly mode: 'single-send' | 'batch' = 'single-send') {
    SendCard.open.push(this)
  }

  private static get shown(): SendCard | undefined {
    const batches = SendCard.open.filter(({ mode }) => mode === 'batch')
    const ended = batches.find(({ fields }) => fields.isProcessing === false)
    return ended ?? batches.at(-1) ?? SendCard.open.at(-1)
  }

  get isShown(): boolean {
    return SendCard.shown === this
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

  private static draw(): void {
    const { shown } = SendCard
    const { reset, setProgress } = appStore.getActions().imageProgress
    if (shown) setProgress({ ...idleProgress, totalImages: 1, ...shown.fields, mode: shown.mode })
    else reset()
  }
}

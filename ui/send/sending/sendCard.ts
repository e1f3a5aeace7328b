import type { ImageProgressFields } from '../../window/store/imageProgress'
import { appStore } from '../../window/store/appStore'

/**
 * What the window shows of one send. There is one card: the newest send has it, and an earlier one goes on without.
 */
export class SendCard {
  private static shown: SendCard | null = null
  private fields: Partial<ImageProgressFields> = {}

  constructor() {
    SendCard.shown = this
  }

  get preview(): Pick<Partial<ImageProgressFields>, 'previewUrl' | 'orientation'> {
    const { previewUrl, orientation } = this.fields
    return { previewUrl, orientation }
  }

  show(fields: Partial<ImageProgressFields>): void {
    Object.assign(this.fields, fields)
    if (SendCard.shown !== this) return
    const single = { mode: 'single-send', totalImages: 1, currentImage: 0 } as const
    appStore.getActions().imageProgress.setProgress({ ...single, ...fields })
  }

  /** For good. A batch that has begun meanwhile keeps its own. */
  close(): void {
    if (SendCard.shown !== this) return
    SendCard.shown = null
    const { imageProgress } = appStore.getState()
    if (imageProgress.mode === 'single-send') appStore.getActions().imageProgress.reset()
  }
}

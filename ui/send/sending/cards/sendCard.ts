import type { Artwork } from '../../../../shared/artwork'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { stepTexts } from './stepProgressTexts'
import { idleProgress, type ImageProgressFields } from './progressCardState'
import { appStore } from '../../../appStore'
import { thumbnailSrc } from '../../../window/imageUrls'
import { currentRecordOf } from '../../../tv/currentRecordOf'
import type { WindowTv } from '../../../window/savedTvs'

export const isBatchCardShown = () => appStore.getState().imageProgress.mode === 'batch'

/**
 * The progress card of a single picture or of a batch. The window shows only one of the open cards: that of a finished
 * batch, or else that of the newest batch, or else that of the newest single picture. When the visible card closes, the
 * next one appears.
 */
export class SendCard {
  /** All cards that aren't closed yet, the newest last. */
  private static readonly open: SendCard[] = []
  private fields: Partial<ImageProgressFields> = { isProcessing: true }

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

  get isBatch(): boolean {
    return this.mode === 'batch'
  }

  get preview(): Pick<Partial<ImageProgressFields>, 'previewUrl' | 'orientation'> {
    const { previewUrl, orientation } = this.fields
    return { previewUrl, orientation }
  }

  showStarting(totalImages: number, tv: WindowTv | null): void {
    this.update({ currentStep: 'Starting...', totalImages, tv })
  }

  showPictureAndFirstStep(pictureNumber: number, image: Artwork, orientation?: Orientation | null): void {
    const thumbnailUrl = thumbnailSrc(image)
    const preview = { thumbnailUrl, previewUrl: thumbnailUrl }
    this.update({ currentImage: pictureNumber, ...preview, ...(orientation && { orientation }) })
    this.showStep(image.localPath ? 'copy' : 'download')
  }

  showStep(step: keyof (typeof stepTexts)['batch']): void {
    const text = stepTexts[this.mode][step]
    if (text !== undefined)
      this.update({ currentStep: typeof text === 'string' ? text : text(currentRecordOf(this.fields.tv!)) })
  }

  update(fields: Partial<ImageProgressFields>): void {
    Object.assign(this.fields, fields)
    if (this.isShown) SendCard.updateVisibleCard()
  }

  close(): void {
    const place = SendCard.open.indexOf(this)
    if (place < 0) return
    const { isShown } = this
    SendCard.open.splice(place, 1)
    if (isShown) SendCard.updateVisibleCard()
  }

  private static updateVisibleCard(): void {
    const { shown } = SendCard
    const { reset, setProgress } = appStore.getActions().imageProgress
    if (shown) setProgress({ ...idleProgress, totalImages: 1, ...shown.fields, mode: shown.mode })
    else reset()
  }
}

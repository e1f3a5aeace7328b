import { resizeDownload } from './downloads'
import { explainPixelLimitError } from './imageLimits'
import {
  createPortraitThumbnail,
  createPreviewForAiApp,
  readFileHeader,
  readTinyVersion,
  writePartForPanel,
  writeWallThumbnail,
} from './otherPictures'
import { everywhere, PictureFiles } from './pictureFiles'
import type { DecodingTools } from './pictureTools'
import { renderCollageAndDeleteSources } from './renderCollage'
import { renderForPanelAndDeleteSource } from './renderForPanel'
import { SharpLoader } from './sharpLoader'
import {
  createThumbnailBase64,
  createWebpCopy,
  cropAndDeleteSource,
  exportPartWithoutMetadataBase64,
  exportWithoutMetadataBase64,
  getAutoCropPct,
  getImageDimensions,
  resizeAndDeleteSource,
} from './singlePictures'

/**
 * Everything that decodes or draws pictures. It usually runs in a process of its own, so arguments and results can only
 * be plain data, such as paths, options and bytes.
 */
const operations = {
  createPortraitThumbnail,
  createPreviewForAiApp,
  createThumbnailBase64,
  createWebpCopy,
  cropAndDeleteSource,
  exportPartWithoutMetadataBase64,
  exportWithoutMetadataBase64,
  getAutoCropPct,
  getImageDimensions,
  readFileHeader,
  readTinyVersion,
  renderCollageAndDeleteSources,
  renderForPanelAndDeleteSource,
  resizeAndDeleteSource,
  resizeDownload,
  writePartForPanel,
  writeWallThumbnail,
}

type Operations = typeof operations

/** The same functions without their first argument, the tools. */
export type PictureWork = {
  [Name in keyof Operations]: Operations[Name] extends (
    tools: DecodingTools,
    ...args: infer Arguments
  ) => infer Result
    ? (...args: Arguments) => Result
    : never
}

export interface PictureJob {
  name: string
  args: unknown[]
}

/** Makes a `PictureWork` whose calls are all passed to `run`. */
export const pictureWorkOf = (run: (job: PictureJob) => Promise<unknown>): PictureWork =>
  Object.fromEntries(
    Object.keys(operations).map((name) => [name, (...args: unknown[]) => run({ name, args })]),
  ) as unknown as PictureWork

/** Works on pictures in this process. */
export const workHere = ({
  images = new SharpLoader(),
  files = new PictureFiles(everywhere),
}: Partial<DecodingTools> = {}): PictureWork =>
  pictureWorkOf(async ({ name, args }) => {
    const operation = operations[name as keyof Operations] as (...all: unknown[]) => Promise<unknown>
    try {
      return await operation({ images, files }, ...args)
    } catch (error) {
      throw explainPixelLimitError(error)
    }
  })

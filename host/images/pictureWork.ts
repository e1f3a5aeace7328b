import { saveBytesResizedToFill } from './downloads'
import { replaceDamagedFileError } from './damagedFiles'
import { replacePixelLimitError } from './imageLimits'
import { readStoredSizeAndFormat } from './openPicture'
import {
  createThumbnailForPortrait,
  encodePreviewForAiApp,
  createThumbnailBase64,
  encodeWebpCopy,
  readPixelsOfTinyCopy,
} from './previews'
import { renderCollage } from './renderCollage'
import { renderToPanelFile } from './renderToPanelFile'
import { SharpLoader } from './sharpLoader'
import {
  saveCropped,
  exportPartWithoutMetadataBase64,
  exportWithoutMetadataBase64,
  getImageDimensions,
  saveResizedToFill,
} from './singlePictures'
import { getAutoCropPct } from './automaticCrop'
import { writePartForPanel, writeWallThumbnail } from './wallFiles'

/**
 * Everything that decodes or draws pictures. It usually runs in a process of its own, so arguments and results can only
 * be plain data, such as paths, options and bytes. If that process crashes, a call is repeated. So no function deletes
 * or changes files, except the one at the output path that it is given.
 */
const operations = {
  createThumbnailForPortrait,
  createPreviewForAiApp: encodePreviewForAiApp,
  createThumbnailBase64,
  saveCropped,
  encodeWebpCopy,
  exportPartWithoutMetadataBase64,
  exportWithoutMetadataBase64,
  getAutoCropPct,
  getImageDimensions,
  readStoredSizeAndFormat,
  readPixelsOfTinyCopy,
  renderCollage,
  renderForPanel: renderToPanelFile,
  saveResizedToFill,
  saveResizedDownload: saveBytesResizedToFill,
  writePartForPanel,
  writeWallThumbnail,
}

type Operations = typeof operations

/** The same functions without their first argument, the `SharpLoader`. */
export type PictureWork = {
  [Name in keyof Operations]: Operations[Name] extends (
    images: SharpLoader,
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
export const createPictureWorkProxy = (run: (job: PictureJob) => Promise<unknown>): PictureWork =>
  Object.fromEntries(
    Object.keys(operations).map((name) => [name, (...args: unknown[]) => run({ name, args })]),
  ) as unknown as PictureWork

/** A `PictureWork` that decodes and draws in the calling process. */
export const createInProcessPictureWork = (images = new SharpLoader()): PictureWork =>
  createPictureWorkProxy(async ({ name, args }) => {
    const operation = operations[name as keyof Operations] as (...all: unknown[]) => Promise<unknown>
    try {
      return await operation(images, ...args)
    } catch (error) {
      throw replaceDamagedFileError(replacePixelLimitError(error))
    }
  })

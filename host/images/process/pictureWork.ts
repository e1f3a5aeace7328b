import { saveBytesResizedToFill } from '../downloads/downloads'
import { messageOf } from '../../../shared/messageOf'
import { replacePixelLimitError } from '../decoding/imageLimits'
import { readStoredSizeAndFormat } from '../operations/openPicture'
import {
  createThumbnailOfPortraitPanelFile,
  encodePreviewForAiApp,
  createThumbnailBase64,
  encodeWebpCopy,
  readPixelsOfTinyCopy,
} from '../operations/previews'
import { renderCollage } from '../operations/renderCollage'
import { renderToPanelFile } from '../operations/renderToPanelFile'
import { SharpLoader } from '../decoding/sharpLoader'
import {
  saveCropped,
  exportPartWithoutMetadataBase64,
  exportWithoutMetadataBase64,
  getUprightDimensions,
  saveResizedToFill,
} from '../operations/singlePictures'
import { getAutoCropPct } from '../operations/automaticCrop'
import { writePartForPanel, writeThumbnailOfPanelFile } from '../operations/wallFiles'

/**
 * Everything that decodes or draws pictures. It usually runs in a process of its own, so arguments and results can only
 * be plain data, such as paths, options and bytes. If that process crashes, a call is repeated. So no function deletes
 * or changes files, except the one at the output path that it is given.
 */
const operations = {
  createThumbnailOfPortraitPanelFile,
  createPreviewForAiApp: encodePreviewForAiApp,
  createThumbnailBase64,
  saveCropped,
  encodeWebpCopy,
  exportPartWithoutMetadataBase64,
  exportWithoutMetadataBase64,
  getAutoCropPct,
  getUprightDimensions,
  readStoredSizeAndFormat,
  readPixelsOfTinyCopy,
  renderCollage,
  renderForPanel: renderToPanelFile,
  saveResizedToFill,
  saveResizedDownload: saveBytesResizedToFill,
  writePartForPanel,
  writeThumbnailOfPanelFile,
}

type Operations = typeof operations

/** The functions in `operations`, without their first argument, the `SharpLoader`. */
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

/** What the decoders say about incomplete or damaged files. */
const damage = /premature end|corrupt|libpng read error|(tiff|webp)2vips:|gifload:|heif:/i

/**
 * Replaces a decoder's error about a damaged file with the general error for unreadable files. Returns other errors
 * unchanged.
 */
const replaceDamagedFileError = (error: unknown): unknown =>
  damage.test(messageOf(error))
    ? new Error('Input file contains unsupported image format', { cause: error })
    : error

import { resizeDownload } from './downloads'
import type { DecodingTools } from './pictureTools'
import { renderCollageAndDeleteSources } from './renderCollage'
import { renderForPanelAndDeleteSource } from './renderForPanel'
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
  createThumbnailBase64,
  createWebpCopy,
  cropAndDeleteSource,
  exportPartWithoutMetadataBase64,
  exportWithoutMetadataBase64,
  getAutoCropPct,
  getImageDimensions,
  renderCollageAndDeleteSources,
  renderForPanelAndDeleteSource,
  resizeAndDeleteSource,
  resizeDownload,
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
export const workHere = (tools: DecodingTools): PictureWork =>
  pictureWorkOf(({ name, args }) =>
    (operations[name as keyof Operations] as (...all: unknown[]) => Promise<unknown>)(tools, ...args),
  )

import type { Sharp } from 'sharp'
import type { FrameRenderOptions, MatDetail, Rect, Size } from '../../shared/frameMatting'
import {
  getContainedPixels,
  getMatGeometry,
  toArtworkBackground,
  toOrientationMode,
} from '../../shared/frameMatting'
import { encodeForPanel } from './encoding'
import type { ImageLibrary } from './imageLibraryService'
import type { RawPicture } from './openingLayers'
import { layFrameShadow, layOpening, toRaw } from './openingLayers'
import type { PictureTools } from './pictureTools'
import { getOrientedDimensions, openFilling, readHeader, validateCropData } from './source'

/** The finished picture of a panel: filling it, in a mat, or whole on a surround. The source's file is consumed. */
export async function renderForFrame(
  { images, files }: PictureTools,
  imagePath: string,
  options: FrameRenderOptions,
  saveFolder: string | null,
): Promise<string> {
  const target = await files.resolveSavePath('frame-final', saveFolder)
  await files.withAccess([imagePath, target.saveDir], async () => {
    const { width, height } = getOrientedDimensions(await readHeader(images, imagePath))
    const crop = validateCropData(options.cropData, width, height)
    const layout = layOut(options, crop)
    const art = await openFilling(images, imagePath, layout.place, crop)
    const finished = await mount(images.getImageLibrary(), art, layout)
    await files.save(target, await finished.toBuffer())
    await files.discard(imagePath, 'Could not delete render source:')
  })
  return target.outputPath
}

interface Layout {
  canvas: Size
  /** Where the picture lies. */
  place: Rect
  /** What shows around it: a colour, or "blur" for the picture itself. */
  around: string
  detail?: MatDetail
}

function layOut(
  { orientationMode, mat: settings, background }: FrameRenderOptions,
  crop: Size | null,
): Layout {
  const aspect = crop && crop.width / crop.height
  const geometry = getMatGeometry(toOrientationMode(orientationMode), settings, aspect)
  const { target: canvas, mat, opening, detail } = geometry
  const chosen = toArtworkBackground(background)
  if (mat.enabled || !aspect || !chosen) return { canvas, place: opening, around: mat.color, detail }
  return { canvas, place: getContainedPixels(aspect, { left: 0, top: 0, ...canvas }), around: chosen }
}

async function mount(
  library: ImageLibrary,
  art: Sharp,
  { canvas, place, around, detail }: Layout,
): Promise<Sharp> {
  const coversAll = place.width === canvas.width && place.height === canvas.height
  if (coversAll && !detail) return encodeForPanel(art, around === 'blur' ? undefined : around)

  const picture = await toRaw(art)
  const layers = await layOpening(library, { place, canvas, radius: 0 }, picture, detail)
  if (detail?.outerShadow) layers.push(...(await layFrameShadow(library, canvas, detail.outerShadow)))
  const base =
    around === 'blur'
      ? await drawBlurred(library, picture, canvas)
      : library({ create: { ...canvas, channels: 3, background: around } })
  return encodeForPanel(base.composite(layers))
}

/** The picture itself, filling the panel, blurred and darkened. On a copy a quarter as large nobody sees it. */
async function drawBlurred(library: ImageLibrary, { input, raw }: RawPicture, canvas: Size): Promise<Sharp> {
  const small = await toRaw(
    library(input, { raw })
      .resize(canvas.width / 4, canvas.height / 4, { fit: 'cover' })
      .blur(60 / 4)
      .modulate({ brightness: 0.55 }),
  )
  return library(small.input, { raw: small.raw }).resize(canvas.width, canvas.height)
}

import type { Sharp } from 'sharp'
import type { FrameRenderOptions, MatDetail, Rect, Size } from '../../../shared/frameMatting'
import {
  BLURRED_SURROUND,
  getFramedPictureGeometry,
  validBackgroundOrNull,
} from '../../../shared/frameMatting'
import type { RawPicture } from './encoding'
import { withFastJpegOutput, toRaw } from './encoding'
import type { SharpLoader, SharpModule } from '../decoding/sharpLoader'
import { buildMatDepthLayers, buildFrameShadowLayers } from './matDepthLayers'
import { clampCropToUprightPicture, openResizedToFill, readHeader } from './openPicture'

/**
 * Renders a picture, or the chosen crop of it, for a TV's panel. It fills the panel, or lies in a mat that Orvella
 * draws, or lies on a black or blurred background.
 */
export async function renderToPanelFile(
  images: SharpLoader,
  imagePath: string,
  options: FrameRenderOptions,
  outputPath: string,
): Promise<void> {
  const header = await readHeader(images, imagePath)
  const crop = clampCropToUprightPicture(header, options.cropData)
  const layout = computeLayout(options, crop)
  const art = await openResizedToFill(images, imagePath, layout.place, { header, crop })
  await (await placeOnCanvas(images.getSharp(), art, layout)).toFile(outputPath)
}

interface Layout {
  canvas: Size
  /** The picture's place on the panel. */
  place: Rect
  /** What is visible around the picture: a colour, or "blur" for a blurred copy of the picture. */
  around: string
  detail?: MatDetail
}

function computeLayout(options: FrameRenderOptions, crop: Size | null): Layout {
  const geometry = getFramedPictureGeometry(options, crop && crop.width / crop.height)
  const { target: canvas, mat, opening: place, detail } = geometry
  const around = (!mat.enabled && validBackgroundOrNull(options.background)) || mat.color
  return { canvas, place, around, detail }
}

async function placeOnCanvas(
  sharp: SharpModule,
  art: Sharp,
  { canvas, place, around, detail }: Layout,
): Promise<Sharp> {
  const coversAll = place.width === canvas.width && place.height === canvas.height
  if (coversAll && !detail) return withFastJpegOutput(art)

  const { input, raw } = await toRaw(art)
  if (around === 'blur') return placeOnBlurredCopy(sharp, { input, raw }, place, canvas)
  // Extending the picture with the background colour is faster than compositing it onto a canvas.
  const widened = sharp(input, { raw }).extend({
    left: place.left,
    top: place.top,
    right: canvas.width - place.left - place.width,
    bottom: canvas.height - place.top - place.height,
    background: around,
  })
  if (!detail) return withFastJpegOutput(widened)
  const { below, above } = await buildMatDepthLayers(sharp, { place, canvas, radius: 0 }, detail)
  const frameShadow = detail.outerShadow
    ? await buildFrameShadowLayers(sharp, canvas, detail.outerShadow)
    : []
  return withFastJpegOutput(widened.composite([...below, ...above, ...frameShadow]))
}

/**
 * Puts the picture on a blurred and darkened version of itself that fills the panel. The blur is made at a quarter of
 * the size, which is faster and looks the same.
 */
async function placeOnBlurredCopy(
  sharp: SharpModule,
  art: RawPicture,
  place: Rect,
  canvas: Size,
): Promise<Sharp> {
  const small = await toRaw(
    sharp(art.input, { raw: art.raw })
      .resize(canvas.width / 4, canvas.height / 4, { fit: 'cover' })
      .blur(BLURRED_SURROUND.blurPx / 4)
      // Multiplies the colours, as the window's preview does. Other ways to darken would make the colours too strong.
      .linear(BLURRED_SURROUND.brightness, 0),
  )
  const { input, raw } = await toRaw(
    sharp(small.input, { raw: small.raw }).resize(canvas.width, canvas.height),
  )
  // Copies the picture's rows of pixels onto the background. This is faster than compositing the two with sharp.
  const rowLength = place.width * raw.channels
  for (let row = 0; row < place.height; row++) {
    const at = ((place.top + row) * canvas.width + place.left) * raw.channels
    art.input.copy(input, at, row * rowLength, (row + 1) * rowLength)
  }
  return withFastJpegOutput(sharp(input, { raw }))
}

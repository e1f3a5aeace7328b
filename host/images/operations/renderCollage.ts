import type { OverlayOptions } from 'sharp'
import type { CollageRenderOptions } from '../../../shared/collageLayouts'
import { getCollageGeometry } from '../../../shared/collageLayouts'
import { toOrientationMode } from '../../../shared/frameMatting'
import type { RawPicture } from './encoding'
import { withFastJpegOutput, toRaw } from './encoding'
import type { SharpLoader, SharpModule } from '../decoding/sharpLoader'
import { buildMatDepthLayers, buildFrameShadowLayers } from './matDepthLayers'
import { clampCropToUprightPicture, openUpright, readHeader } from './openPicture'
import { buildRoundedMaskSvg } from './matDepthSvgs'

/**
 * Renders a collage into the file `outputPath`: a mat with an opening for each picture. An opening without a picture is
 * filled with the mat's colour.
 */
export async function renderCollage(
  images: SharpLoader,
  options: CollageRenderOptions,
  outputPath: string,
): Promise<void> {
  const { filled, ...geometry } = layOutCollage(options)
  const { target: canvas, cornerRadius: radius, detail, settings } = geometry
  const sharp = images.getSharp()
  const layers: OverlayOptions[] = []
  // Renders one slot after another, so that only one photo at a time is in memory in its full size.
  for (const { place, imagePath, cropData } of filled) {
    const header = await readHeader(images, imagePath)
    const crop = clampCropToUprightPicture(header, cropData)
    const photo = await openUpright(images, imagePath, { header, crop })
    // A photo without a crop shows its middle, as in the collage editor.
    const art = await toRaw(photo.resize(place.width, place.height, { fit: 'cover', position: 'centre' }))
    const { below, above } = await buildMatDepthLayers(sharp, { place, canvas, radius }, detail)
    const { left, top } = place
    layers.push(
      ...below,
      { ...(radius > 0 ? await roundCorners(sharp, art, radius) : art), left, top },
      ...above,
    )
  }
  if (detail.outerShadow) layers.push(...(await buildFrameShadowLayers(sharp, canvas, detail.outerShadow)))
  const mat = sharp({ create: { ...canvas, channels: 3, background: settings.mat.color } })
  await withFastJpegOutput(mat.composite(layers)).toFile(outputPath)
}

/**
 * Returns the files of the photos in a collage. One photo may fill several slots, but its file is listed once. Throws
 * if there is no photo.
 */
export const photoFilesOfCollageOrThrow = (options: CollageRenderOptions): string[] => [
  ...new Set(layOutCollage(options).filled.map(({ imagePath }) => imagePath)),
]

function layOutCollage({ orientationMode, collage, cells = [] }: CollageRenderOptions) {
  const geometry = getCollageGeometry(toOrientationMode(orientationMode), collage)
  const filled = geometry.cells.flatMap((place) => {
    const { imagePath, cropData } = cells[place.index] ?? {}
    return imagePath ? [{ place, imagePath, cropData }] : []
  })
  if (filled.length === 0) throw new Error('Add at least one image to the collage before rendering.')
  return { ...geometry, filled }
}

function roundCorners(sharp: SharpModule, { input, raw }: RawPicture, radius: number): Promise<RawPicture> {
  const mask = Buffer.from(buildRoundedMaskSvg(raw.width, raw.height, radius))
  return toRaw(
    sharp(input, { raw })
      .ensureAlpha()
      .composite([{ input: mask, blend: 'dest-in' }]),
  )
}

import type { OverlayOptions } from 'sharp'
import type { CollageRenderOptions } from '../../shared/collageLayouts'
import { getCollageGeometry } from '../../shared/collageLayouts'
import { toOrientationMode } from '../../shared/frameMatting'
import type { RawPicture } from './encoding'
import { encodeForPanel, toRaw } from './encoding'
import type { SharpModule } from './sharpLoader'
import { buildMatDepthLayers, buildFrameShadowLayers } from './matDepthLayers'
import type { DecodingTools } from './pictureTools'
import { cropInPixels, openUpright, readHeader } from './openPicture'
import { buildRoundedMaskSvg } from './matDepthSvgs'

/**
 * Renders a collage: a mat with an opening for each picture. An opening without a picture is filled with the mat's
 * colour. Deletes the source files afterwards.
 */
export async function renderCollageAndDeleteSources(
  { images, files }: DecodingTools,
  { orientationMode, collage, cells = [] }: CollageRenderOptions,
  saveFolder: string | null,
): Promise<string> {
  const geometry = getCollageGeometry(toOrientationMode(orientationMode), collage)
  const { target: canvas, cornerRadius: radius, detail, settings } = geometry
  const filled = geometry.cells.flatMap((place) => {
    const { imagePath, cropData } = cells[place.index] ?? {}
    return imagePath ? [{ place, imagePath, cropData }] : []
  })
  if (filled.length === 0) throw new Error('Add at least one image to the collage before rendering.')

  const target = await files.resolveSavePath('collage-final', saveFolder)
  // One photo may fill several slots, but its file can only be deleted once. So each file is listed once.
  const sources = [...new Set(filled.map(({ imagePath }) => imagePath))]
  await files.withAccess([...sources, target.saveDir], async () => {
    const sharp = images.getSharp()
    const layers: OverlayOptions[] = []
    // Renders one slot after another, so that only one photo at a time is in memory in its full size.
    for (const { place, imagePath, cropData } of filled) {
      const header = await readHeader(images, imagePath)
      const crop = cropInPixels(header, cropData)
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
    await files.save(target, await encodeForPanel(mat.composite(layers)))
    for (const source of sources) await files.deleteSourceFile(source, 'Could not delete collage source:')
  })
  return target.outputPath
}

function roundCorners(sharp: SharpModule, { input, raw }: RawPicture, radius: number): Promise<RawPicture> {
  const mask = Buffer.from(buildRoundedMaskSvg(raw.width, raw.height, radius))
  return toRaw(
    sharp(input, { raw })
      .ensureAlpha()
      .composite([{ input: mask, blend: 'dest-in' }]),
  )
}

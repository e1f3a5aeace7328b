import type { OrientationMode, CropPct } from '../../../shared/frameMatting'
import { fillTransparentPartsWithMatColor } from './encoding'
import type { SharpLoader } from '../decoding/sharpLoader'

const COPY_EDGE_PX = 640
const TARGETS = {
  landscape: { width: 320, height: 180 },
  portrait: { width: 180, height: 320 },
}

/**
 * Finds the crop that has the panel's shape and contains the part of the picture that stands out most. Uses a small
 * copy of the picture, because that is faster.
 */
export async function getAutoCropPct(
  images: SharpLoader,
  imagePath: string,
  orientationMode: OrientationMode,
): Promise<CropPct> {
  const sharp = images.getSharp()
  // The small copy is made separately, because sharp only applies the last `resize` of a pipeline.
  const { data, info: copy } = await fillTransparentPartsWithMatColor(
    sharp(await images.toDecodableAndShrinkIfHeic(imagePath)),
  )
    .autoOrient()
    .resize(COPY_EDGE_PX, COPY_EDGE_PX, { fit: 'inside', withoutEnlargement: true })
    .raw()
    .toBuffer({ resolveWithObject: true })
  const target = orientationMode === 'portrait' ? TARGETS.portrait : TARGETS.landscape
  const { info: kept } = await sharp(data, { raw: copy })
    .resize(target.width, target.height, { fit: 'cover', position: 'attention' })
    .raw()
    .toBuffer({ resolveWithObject: true })

  const scale = Math.max(target.width / copy.width, target.height / copy.height)
  const scaledWidth = copy.width * scale
  const scaledHeight = copy.height * scale
  const widthPct = clampUnit(target.width / scaledWidth)
  const heightPct = clampUnit(target.height / scaledHeight)
  return {
    xPct: clampUnit(Math.min(1 - widthPct, -(kept.cropOffsetLeft ?? 0) / scaledWidth)),
    yPct: clampUnit(Math.min(1 - heightPct, -(kept.cropOffsetTop ?? 0) / scaledHeight)),
    widthPct,
    heightPct,
  }
}

const clampUnit = (value: number) => Math.min(1, Math.max(0, value))

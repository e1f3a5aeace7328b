import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { mapConcurrently } from '../shared/mapConcurrently'
import { renderWork } from '../simulators/art/renderWork'
import { findWork } from '../simulators/art/works'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'
import { createImageProcessor } from './panelPictures'

const PHOTOS = 12
const AT_ONCE = 4
const PREVIEW_EDGE = 640

/**
 * Importing photos of 24 megapixels. Each photo gets a preview and a suggested crop. Baseline: only decoding the same
 * photos in the size of a preview.
 */
export async function measureImportPreviews(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  try {
    const photo = await renderWork(findWork('sea-23')!, { width: 6000, height: 4000 })
    const paths = Array.from({ length: PHOTOS }, (_, number) => join(folder, `${number}.jpg`))
    for (const path of paths) writeFileSync(path, photo)

    const { images, pictures } = createImageProcessor(folder)
    const sharp = images.getSharp()
    return await compareWithBaseline(
      3,
      () =>
        mapConcurrently(AT_ONCE, paths, async (path) => {
          await pictures.createThumbnailBase64(path, PREVIEW_EDGE)
          await pictures.getAutoCropPct(path)
        }),
      () =>
        mapConcurrently(AT_ONCE, paths, (path) =>
          sharp(path).resize(PREVIEW_EDGE, PREVIEW_EDGE, { fit: 'inside' }).raw().toBuffer(),
        ),
    )
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

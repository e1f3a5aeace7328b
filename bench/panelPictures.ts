import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { SharpLoader } from '../host/images/decoding/sharpLoader'
import { ImageProcessor } from '../host/images/imageProcessor'
import { unrestrictedAccess, PictureFiles } from '../host/images/pictureFiles'
import { createInProcessPictureWork } from '../host/images/process/pictureWork'
import { createDefaultMatSettings } from '../shared/frameMatting'
import { renderWork } from '../simulators/art/renderWork'
import { findWork } from '../simulators/art/works'
import { medianRound, type Comparison } from './compareWithBaseline'

const PANEL = { width: 3840, height: 2160 }
const ROUNDS = 21

export interface PictureComparison extends Comparison {
  name: string
  /** `ours` may be at most this many times the baseline. */
  atMost: number
}

/**
 * Preparing a photo of 24 megapixels for the panel in several ways, such as with a crop or in a mat. Baseline: only
 * decoding, rotating, resizing and encoding the photo. Both measurements use the same encoder and one thread.
 */
export async function measurePanelPictures(): Promise<PictureComparison[]> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  try {
    const original = join(folder, 'original.jpg')
    writeFileSync(original, await renderWork(findWork('sea-23')!))
    const { images, pictures } = createImageProcessor(folder)
    // Measures with one thread, although the application uses two. A second thread would speed up the baseline more
    // than operations that consist of two steps.
    images.getSharp().concurrency(1)

    const { width, height } = await pictures.getUprightDimensions(original)
    const mat = { ...createDefaultMatSettings(), enabled: true }
    const wide = { x: 0, y: height / 4, width, height: height / 2 }
    const panelShaped = { x: 0, y: height / 10, width, height: (width * 9) / 16 }
    const operations: [string, number, (photo: string) => Promise<string>][] = [
      ['resize', 1.6, (photo) => pictures.resizeToFillAndDeleteSource(photo, PANEL)],
      ['fill the panel', 1.6, (photo) => pictures.renderForPanelAndDeleteSource(photo)],
      [
        'crop, then resize',
        2.3,
        async (photo) =>
          pictures.resizeToFillAndDeleteSource(await pictures.cropAndDeleteSource(photo, panelShaped), PANEL),
      ],
      ['in a cut mat', 3.3, (photo) => pictures.renderForPanelAndDeleteSource(photo, { mat })],
      [
        'floating on a mat',
        3.3,
        (photo) => pictures.renderForPanelAndDeleteSource(photo, { mat: { ...mat, type: 'shadowbox' } }),
      ],
      [
        'on black',
        2.5,
        (photo) => pictures.renderForPanelAndDeleteSource(photo, { cropData: wide, background: 'black' }),
      ],
      [
        'on its blur',
        4,
        (photo) => pictures.renderForPanelAndDeleteSource(photo, { cropData: wide, background: 'blur' }),
      ],
    ]

    // Writes each picture to a new file, as Orvella does. Overwriting an existing file could take a different time.
    const baseline = async () => {
      const path = join(folder, `baseline-${performance.now()}.jpg`)
      const picture = images.getSharp()(original).autoOrient().resize(PANEL)
      await picture.jpeg({ quality: 90, optimiseCoding: false }).toFile(path)
      return path
    }

    // The first pictures in a process are slower, because memory must be allocated for them.
    for (let i = 0; i < 10; i++) {
      copyFileSync(original, join(folder, 'warm-up.jpg'))
      rmSync(await pictures.resizeToFillAndDeleteSource(join(folder, 'warm-up.jpg'), PANEL))
    }

    const comparisons: PictureComparison[] = []
    for (const [name, atMost, operation] of operations) {
      const rounds: Comparison[] = []
      // Ignores the results of the first three rounds, which are often slower.
      for (let round = -3; round < ROUNDS; round++) {
        const photo = join(folder, 'photo.jpg')
        copyFileSync(original, photo)
        const start = performance.now()
        const result = await operation(photo)
        const between = performance.now()
        const baselineResult = await baseline()
        const end = performance.now()
        rmSync(result)
        rmSync(baselineResult)
        if (round >= 0) rounds.push({ ours: between - start, baseline: end - between })
      }
      comparisons.push({ name, atMost, ...medianRound(rounds) })
    }
    return comparisons
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** The host's picture functions. They work in the given folder and never ask the user for access to a folder. */
export function createImageProcessor(folder: string): { images: SharpLoader; pictures: ImageProcessor } {
  const images = new SharpLoader()
  const files = new PictureFiles(unrestrictedAccess, folder)
  return {
    images,
    pictures: new ImageProcessor(createInProcessPictureWork(images), { files, accountServer: '' }),
  }
}

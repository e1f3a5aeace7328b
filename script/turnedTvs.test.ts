// @vitest-environment jsdom
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Artwork } from '../shared/artwork'
import type { CollectionState } from '../shared/bridge/library'
import type { Orientation } from '../shared/bridge/pictures'
import { createDefaultMatSettings } from '../shared/frameMatting'
import { startWebServer } from '../simulators/web/webServer'
import { localArtifactToDisplayImage } from '../ui/collections/records/libraryRecords'
import { renderEditorCollage } from '../ui/send/collage/saving/renderCollage'
import { initialCollageEditorState } from '../ui/send/collage/state/initialCollageEditorState'
import { fitToAdjustment } from '../ui/send/importing/importFraming'
import { makePanelFile, type PictureFraming } from '../ui/send/sending/makePanelFile'
import { savePanelFileToLibrary } from '../ui/send/sending/savePanelFileToLibrary'
import { startHomeWithLibrary, wayNames, ways, type Home, type Way } from './waysToTv'

interface Kind {
  kind: string
  savedFor: Orientation
  /** Returns the picture, and how it is framed for the collection. */
  create(art: Art, savedFor: Orientation): Promise<[Artwork, PictureFraming]> | [Artwork, PictureFraming]
  /**
   * The ways of sending after which it is right that the TV shows only a part of the picture. Each one needs a reason
   * that a user would agree with.
   */
  exceptions?: Way[]
}

/**
 * Photos that were cropped without a mat are missing here, because a collection only stores the cropped part of them.
 */
const kinds: Kind[] = [
  {
    kind: 'a painting that Orvella has cropped',
    savedFor: 'landscape',
    create: ({ painting }) => [painting, 'automatic'],
  },
  {
    kind: 'a painting that the user has cropped',
    savedFor: 'portrait',
    create({ painting }, orientationMode) {
      const detail = { xPct: 0.1, yPct: 0.1, widthPct: 0.3, heightPct: 0.3 }
      return [painting, { ...fitToAdjustment('fill', detail), orientationMode }]
    },
    // The user has cropped the painting to this part, so only this part hangs across the wall.
    exceptions: ['a picture across a wall'],
  },
  {
    kind: 'a photo in a mat',
    savedFor: 'portrait',
    create({ photo }, orientationMode) {
      const mat = { ...createDefaultMatSettings(orientationMode), enabled: true }
      return [photo, { ...fitToAdjustment('mat', undefined, mat), orientationMode }]
    },
  },
  {
    kind: 'a collage',
    savedFor: 'portrait',
    async create({ painting }, orientation) {
      const images = [painting, { ...painting, id: '2', original: { source: 'met', id: '2' } }]
      const { collage } = initialCollageEditorState({ images }, orientation)
      const { artwork, imagePath } = await renderEditorCollage(collage, orientation, () => {})
      return [{ ...artwork, localPath: imagePath }, 'finished']
    },
    // Here, the user sees how the collage is cropped before sending it.
    exceptions: ['a new scene', 'a picture across a wall'],
  },
]

test.each(kinds)(
  '$kind that was saved for a $savedFor TV fits a TV that hangs the other way, on all ways',
  async ({ savedFor, create, exceptions = [] }) => {
    const hangs = savedFor === 'portrait' ? 'landscape' : 'portrait'
    const home = await startHomeWithLibrary({ hangs })
    const { tv } = home
    const senders = recordSenders(home)
    const picture = await saveToLibrary(home, ...(await create(await createArt(home), savedFor)), savedFor)
    const shown: Partial<Record<Way, string[]>> = {}
    for (const way of wayNames) {
      // Orvella doesn't send pictures that the TV still has.
      for (const { contentId } of [...tv.gallery.pieces]) tv.deletePiece(contentId)
      await ways[way](home, picture)
      const files = await Promise.all(tv.gallery.pieces.map((piece) => tv.pictures.originalFile(piece)))
      shown[way] = await Promise.all(files.map((file) => describeFile(file, hangs)))
    }
    const faults = wayNames.filter((way) => `${shown[way]}` !== 'whole' && !exceptions.includes(way))
    expect(
      faults.map((way) => [way, shown[way]]),
      'See `TvFiles` and `findWholePicture`',
    ).toEqual([])
    expect(senders.findUntried(), 'Add the ways on which these files send pictures to `ways`').toEqual([])
  },
)

type Art = Awaited<ReturnType<typeof createArt>>

/** Creates a square picture. Its colours tell its parts apart: red grows to the right, green towards the bottom. */
async function createArt({ desktop }: Home) {
  const side = 256
  const pixels = Array.from({ length: side * side }, (_, at) => [at % side, Math.floor(at / side), 0]).flat()
  const raw = { width: side, height: side, channels: 3 } as const
  const file = await sharp(Buffer.from(pixels), { raw }).resize(1600).jpeg({ quality: 95 }).toBuffer()
  const website = await startWebServer(() => ({ body: file }))
  onTestFinished(() => website.close())
  const localPath = join(desktop.paths.pictures, 'photo.jpg')
  writeFileSync(localPath, file)
  const painting: Artwork = {
    id: '1',
    original: { source: 'met', id: '1' },
    source: 'met',
    urls: { full: `${website.origin}/1.jpg` },
  }
  const photo: Artwork = { id: 'photo', original: null, localPath, urls: {} }
  return { painting, photo }
}

/** Saves a picture in a collection of its own, and returns it as the collection shows it. */
async function saveToLibrary({ ask }: Home, image: Artwork, framing: PictureFraming, savedFor: Orientation) {
  const file = await makePanelFile(image, framing, savedFor, () => {})
  const localInputs = [await savePanelFileToLibrary(file, image, false)]
  const request = { collectionId: 'collection', localInputs }
  const { localArtifacts } = (await ask('collections.appendToLocal', request)) as CollectionState
  return localArtifactToDisplayImage(localArtifacts[0]!)
}

/** Says how much of the picture from `createArt` a TV shows. */
async function describeFile(file: Buffer, hangs: Orientation): Promise<string> {
  const { width: fullWidth, height: fullHeight } = await sharp(file).metadata()
  if (fullHeight > fullWidth !== (hangs === 'portrait')) return 'in the wrong orientation'
  const { data, info } = await sharp(file)
    .resize(160, 160, { fit: 'inside' })
    .raw()
    .toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const at = (x: number, y: number) => [...data.subarray((y * width + x) * 3, (y * width + x) * 3 + 3)]
  /** Only mats contain blue. */
  const isMat = ([, , blue]: number[]) => blue! > 60
  const [right, bottom] = [width - 1, height - 1]
  const [middle, centre] = [width >> 1, height >> 1]
  const edges = [at(0, centre), at(right, centre), at(middle, 0), at(middle, bottom)].map(isMat)
  if (edges.includes(true) && edges.includes(false)) return 'with a part of a mat'
  const lines = Array.from({ length: height }, (_, y) => Array.from({ length: width }, (_, x) => at(x, y)))
  const channel = hangs === 'portrait' ? 1 : 0
  const values = lines.flat().flatMap((color) => (isMat(color) ? [] : color[channel]!))
  const shown =
    values.reduce((most, value) => Math.max(most, value)) -
    values.reduce((least, value) => Math.min(least, value))
  return shown > 0.85 * 255 ? 'whole' : 'a strip'
}

/** Finds out which files of the host send pictures, and which of them haven't done so. */
function recordSenders({ host }: Home) {
  const folder = join(import.meta.dirname, '../host')
  const senders = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(
    (file) =>
      /(?<!\.test)\.ts$/.test(file) &&
      readFileSync(join(folder, file), 'utf8').includes('uploads.sendUnlessOnTv('),
  )
  const stacks: string[] = []
  const { uploads } = host
  const send = uploads.sendUnlessOnTv.bind(uploads)
  vi.spyOn(uploads, 'sendUnlessOnTv').mockImplementation((...given) => {
    stacks.push(new Error().stack ?? '')
    return send(...given)
  })
  return { findUntried: () => senders.filter((file) => !stacks.some((stack) => stack.includes(file))) }
}

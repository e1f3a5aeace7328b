import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import type { ConversionProgress } from '../../../shared/bridge/library'
import { startWebServer } from '../../../simulators/web/webServer'
import { testFolder } from '../../storage/testFolder'
import { eventually } from '../../../script/eventually'
import { readAllFiles, guest, refuseWrites, startLibrary, encodeNumberedPhoto } from '../testLibrary'

const ID = 'c1'
const NOT_SAVED = "Orvella couldn't save your collection changes. Try again."

afterEach(() => {
  vi.restoreAllMocks()
})

/** A library, and a simulated catalogue with numbered pictures. */
async function startLibraryAndCatalogue(start: Parameters<typeof startLibrary>[0] = {}) {
  const held = new Map<string, Promise<void>>()
  const catalogue = await startWebServer(async ({ path }) => {
    await held.get(path)
    return { body: await encodeNumberedPhoto(Number(path.slice(1))) }
  })
  onTestFinished(() => catalogue.close())
  const saveFolder = start.saveFolder ?? testFolder()
  const computer = await startLibrary({ ...start, saveFolder })
  const { library, pictures: imageProcessor } = computer
  // Resizing pictures is slow and covered by other tests, so the pictures are only renamed here.
  vi.spyOn(imageProcessor, 'resizeToFillAndDeleteSource').mockImplementation(
    async (picture, _size, folder) => {
      const fitted = join(folder!, `fitted-${randomUUID()}.jpg`)
      renameSync(picture, fitted)
      return fitted
    },
  )
  const folder = join(saveFolder, 'Collections', ID)
  return {
    ...computer,
    catalogue,
    saveFolder,
    folder,
    /** Makes the catalogue hold back the picture at this path until the returned function is called. */
    hold: (path: string) => {
      let release = () => {}
      held.set(path, new Promise((resolve) => (release = resolve)))
      return release
    },
    rows: (...numbers: number[]): Artwork[] =>
      numbers.map((number) =>
        artworkFromRecord({
          id: `row-${number}`,
          image_id: number,
          source: 'museum',
          urls: { full: `${catalogue.origin}/${number}` },
        }),
      ),
    convert: (remoteImages: Artwork[], onProgress?: (progress: ConversionProgress) => void) =>
      library.convertToLocal({ collectionId: ID, remoteImages, imageProcessor, onProgress }),
    append: (localInputs: Artwork[]) =>
      library.appendToLocalCollection({ collectionId: ID, localInputs, imageProcessor }),
    /**
     * Lists the collection's pictures: catalogue pictures by their numbers, photos by their titles, and pictures
     * without a file as the title followed by "is gone".
     */
    shown: async () => {
      const { localArtifacts } = await library.getCollectionState(ID)
      return localArtifacts.map(({ localPath, sourceImageId, title }) =>
        existsSync(localPath) ? Number(sourceImageId) || title : `${title} is gone`,
      )
    },
    /** The files in the collection's folder that the collection doesn't list. */
    findUnlistedFiles: async () => {
      const { localArtifacts } = await library.getCollectionState(ID)
      const listed = localArtifacts.map(({ localPath }) => basename(localPath))
      return Object.keys(existsSync(folder) ? readAllFiles(folder) : {}).filter(
        (path) => path !== 'manifest.json' && !listed.includes(basename(path)),
      )
    },
  }
}

test('a failed conversion keeps the old pictures and leaves no new file; a retry converts all of them', async () => {
  const studio = await startLibraryAndCatalogue()
  const {
    library,
    pictures: imageProcessor,
    catalogue,
    rows,
    photos,
    convert,
    append,
    shown,
    findUnlistedFiles,
  } = studio
  await convert(rows(1, 2))
  await append(await photos(9))
  const before = await library.getLocalArtifacts(ID)

  const repair = catalogue.fault('/3', { status: 404 })
  await expect(convert(rows(1, 2, 3, 4, 5))).rejects.toThrow('no longer on its website')
  expect(await library.getLocalArtifacts(ID)).toEqual(before)
  expect(await findUnlistedFiles()).toEqual([])
  expect(await library.getConversionStatus(ID)).toMatchObject({
    type: 'local',
    conversionStatus: 'failed',
    shareDisabled: true,
    lastError: 'A picture is no longer on its website.',
  })

  repair()
  const progress: ConversionProgress[] = []
  await library.resumeConversion({
    collectionId: ID,
    localInputs: await photos(8),
    imageProcessor,
    onProgress: (step) => progress.push(step),
  })
  expect(await shown()).toEqual([1, 2, 3, 4, 5, 'Photo 8', 'Photo 9'])
  expect(await findUnlistedFiles()).toEqual([])
  expect(progress.map(({ phase, currentItem, totalItems }) => [phase, currentItem, totalItems])).toEqual([
    ...[1, 2, 3, 4, 5].map((item) => ['convert', item, 6]),
    ['import-local', 6, 6],
  ])
  expect(await library.getConversionStatus(ID)).toMatchObject({ conversionStatus: 'idle', lastError: null })
})

test('a conversion during which the host ended counts as failed at the next start and can be retried', async () => {
  const { root, saveFolder, library, catalogue, rows, convert } = await startLibraryAndCatalogue()
  const repair = catalogue.fault('/2', { silent: 'at once' })
  convert(rows(1, 2)).catch(() => {})
  await eventually(() => expect(catalogue.requests).toHaveLength(2))
  expect(await library.getConversionStatus(ID)).toMatchObject({ conversionStatus: 'converting' })

  const next = await startLibraryAndCatalogue({ root, saveFolder })
  expect(await next.library.getConversionStatus(ID)).toMatchObject({
    conversionStatus: 'failed',
    lastError: 'The conversion was interrupted.',
  })
  repair()
  await next.library.resumeConversion({ collectionId: ID, imageProcessor: next.pictures })
  expect(await next.shown()).toEqual([1, 2])
})

describe('Changes to a collection during its conversion are kept', () => {
  test.each([
    ['successfully', {}, [2, 'Photo 8']],
    ['with an error', { status: 500, carriedOut: true }, [2, 'Photo 8']],
  ])('when the conversion ends %s', async (_how, fault, expected) => {
    const studio = await startLibraryAndCatalogue()
    const { library, catalogue, hold, rows, photos, convert, append, shown, findUnlistedFiles } = studio
    await convert(rows(1, 2))
    await append(await photos(9))
    const [first, , ninth] = await library.getLocalArtifacts(ID)

    catalogue.fault('/2', fault)
    const release = hold('/2')
    const conversion = convert(rows(1, 2)).catch(() => {})
    await eventually(() => expect(catalogue.requests).toHaveLength(4))
    await append(await photos(8))
    await library.removeLocalArtifact(ID, first!.assetId)
    await library.removeLocalArtifact(ID, ninth!.assetId)
    release()
    await conversion
    expect(await shown()).toEqual(expected)
    expect(await findUnlistedFiles()).toEqual([])
  })

  test('a deleted collection gets no files of the conversion, even if it was created again', async () => {
    const { library, catalogue, hold, rows, photos, folder, convert, append, shown, findUnlistedFiles } =
      await startLibraryAndCatalogue()
    const deleteMeanwhile = async (next: () => unknown) => {
      const release = hold('/2')
      catalogue.requests.length = 0
      const conversion = convert(rows(1, 2))
      await eventually(() => expect(catalogue.requests).toHaveLength(2))
      await library.deleteCollection(ID)
      await next()
      release()
      await expect(conversion).rejects.toThrow()
    }
    await deleteMeanwhile(() => {})
    expect(existsSync(folder)).toBe(false)
    expect(await library.getCollectionState(ID)).toMatchObject({ conversionStatus: 'idle', createdAt: null })

    await deleteMeanwhile(async () => append(await photos(8)))
    expect(await shown()).toEqual(['Photo 8'])
    expect(await findUnlistedFiles()).toEqual([])
  })
})

test('two conversions at once don’t duplicate the pictures', async () => {
  const { rows, convert, shown, findUnlistedFiles } = await startLibraryAndCatalogue()
  await Promise.all([convert(rows(1, 2)), convert(rows(1, 2))])
  expect(await shown()).toEqual([1, 2])
  expect(await findUnlistedFiles()).toEqual([])
})

describe('While the store refuses writes', () => {
  const refusals: [string, (write: number) => boolean][] = [
    ['all of them', () => true],
    ['the first', (write) => write === 1],
    ['the second', (write) => write === 2],
    ['all but the first', (write) => write > 1],
  ]

  test.each(refusals)(
    'every listed picture has its file, and no other file stays: %s',
    async (_which, isRefused) => {
      const studio = await startLibraryAndCatalogue()
      const { storage, rows, photos, convert, append, shown, findUnlistedFiles } = studio
      await convert(rows(1, 2))
      const stop = refuseWrites(storage, isRefused)
      const outcomes = [await settle(convert(rows(1, 2, 3))), await settle(append(await photos(9)))]
      stop()
      expect(outcomes).toContain(NOT_SAVED)
      expect(await shown()).not.toContainEqual(expect.stringContaining('gone'))
      expect(await findUnlistedFiles()).toEqual([])
    },
  )

  const settle = (work: Promise<unknown>) =>
    work.then(
      () => 'done',
      (error: Error) => error.message,
    )
})

test('adding a photo succeeds once its manifest lists it, even if the store fails: a retry would add it twice', async () => {
  const { library, storage, photos, append, shown } = await startLibraryAndCatalogue()
  const [photo] = await photos(9)
  await append([photo!])
  const stop = refuseWrites(storage, () => true)
  const { localArtifacts } = await append(await photos(8))
  const { artifact } = await library.savePreparedImageToDownloads({ imagePath: photo!.localPath })
  stop()
  expect([localArtifacts.length, existsSync(artifact.localPath)]).toEqual([2, true])
  expect(await shown()).toHaveLength(2)
  expect(await library.getLocalArtifacts('system-downloads')).toHaveLength(1)
})

test('a photo that is added again replaces its entry only if the entry’s file was deleted', async () => {
  const { photos, folder, append, shown } = await startLibraryAndCatalogue()
  await append(await photos(1, 2))
  rmSync(folder, { recursive: true })
  await append(await photos(2, 3))
  expect(await shown()).toEqual(['Photo 1 is gone', 'Photo 2', 'Photo 3'])
  await append(await photos(3))
  expect(await shown()).toEqual(['Photo 1 is gone', 'Photo 2', 'Photo 3', 'Photo 3'])
})

test('added photos keep their file type, and several are stored with one write', async () => {
  const { library, storage, pictures: imageProcessor, photos } = await startLibraryAndCatalogue()
  await library.convertToLocal({ collectionId: ID, collectionMeta: guest, imageProcessor })
  const [plain, other] = await photos(1, 2)
  const upperCase = plain!.localPath.replace('.jpg', '.JPG')
  const nameless = other!.localPath.replace('.jpg', '')
  renameSync(plain!.localPath, upperCase)
  renameSync(other!.localPath, nameless)
  const write = vi.spyOn(storage, 'atomicWriteAllWithoutCopy')
  const { localArtifacts, type, shareDisabled } = await library.appendToLocalCollection({
    collectionId: ID,
    localInputs: [
      artworkFromRecord({ localPath: upperCase, image_id: 77, source: 'museum' }),
      { original: null, localPath: nameless, processingMode: 'resize' },
    ],
    imageProcessor,
  })
  expect(write).toHaveBeenCalledOnce()
  expect({ type, shareDisabled }).toEqual({ type: 'local', shareDisabled: true })
  const [first, second] = localArtifacts
  expect(first!.localPath).toMatch(/artifacts.\d+-[0-9a-f-]{36}\.JPG$/)
  expect(readFileSync(first!.localPath)).toEqual(readFileSync(upperCase))
  expect(first).toMatchObject({
    sourceKind: 'local',
    sourceItemId: '77',
    source: 'museum',
    originalRemoteEntry: { id: '77', image_id: '77', source: 'museum', urls: null },
    fileSize: readFileSync(upperCase).length,
    order: 0,
  })
  expect(second).toMatchObject({ sourceKind: 'local', source: 'local', originalRemoteEntry: null, order: 1 })
  expect(existsSync(nameless)).toBe(true)
})

test('A prepared picture is copied into Downloads', async () => {
  const { library, photos } = await startLibraryAndCatalogue()
  const [photo] = await photos(4)
  await library.savePreparedImageToDownloads({ imagePath: photo!.localPath })
  const saved = await library.savePreparedImageToDownloads({
    imagePath: photo!.localPath,
    sourceImage: artworkFromRecord({ id: 'sea-4', title: 'Sea', source: 'museum' }),
  })
  expect(saved).toMatchObject({
    collectionId: 'system-downloads',
    savedPath: saved.artifact.localPath,
    artifact: { title: 'Sea', sourceItemId: 'sea-4', order: 1 },
    summary: { name: 'Downloads', isProtected: true, localArtifacts: { length: 2 } },
  })
  expect(readFileSync(saved.savedPath)).toEqual(readFileSync(photo!.localPath))
  await expect(library.savePreparedImageToDownloads()).rejects.toThrow('Missing image path')
})

test('an account’s collection keeps its type when a photo of this computer is added', async () => {
  const { library, photos, append, findUnlistedFiles, folder } = await startLibraryAndCatalogue()
  const { localArtifacts } = await append(await photos(1))
  expect(await library.getCollectionState(ID)).toMatchObject({ type: 'remote', shareDisabled: false })
  await expect(append([...(await photos(2)), artworkFromRecord({ id: 'lost' })])).rejects.toThrow(
    'Missing local file path',
  )
  expect(await findUnlistedFiles()).toEqual([])

  await library.removeLocalArtifact(ID, localArtifacts[0]!.assetId)
  expect(existsSync(join(folder, 'manifest.json'))).toBe(false)
  expect((await library.getCollectionSummaries()).map(({ id }) => id)).toEqual(['system-downloads'])
})

test('a collection that is renamed while pictures are added or converted keeps its new name', async () => {
  const { library, pictures: imageProcessor, hold, rows, catalogue } = await startLibraryAndCatalogue()
  const request = { collectionId: ID, imageProcessor, collectionMeta: guest }
  await library.convertToLocal({ ...request, remoteImages: [] })
  for (const [number, add] of [
    [1, library.appendToLocalCollection.bind(library)],
    [2, library.convertToLocal.bind(library)],
  ] as const) {
    const release = hold(`/${number}`)
    const adding = add({ ...request, remoteImages: rows(number) })
    await eventually(() => expect(catalogue.requests.some(({ path }) => path === `/${number}`)).toBe(true))
    await library.updateCollectionMetadata(ID, { name: `Name ${number}` })
    release()
    await adding
    expect((await library.getCollectionState(ID)).name).toBe(`Name ${number}`)
  }
})

// @vitest-environment jsdom
import { copyFileSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Artwork } from '../shared/artwork'
import type { CollageRecipe } from '../shared/bridge/pictures'
import { adaptCollageToOrientation } from '../shared/collageLayouts'
import { getCollectionDisplayImages } from '../ui/collections/records/collectionDisplayImages'
import { changeSettings, type Collage } from '../ui/send/collage/state/collage'
import { withCurrentLibraryPaths } from '../ui/send/collage/state/withCurrentLibraryPaths'
import { initialCollageEditorState } from '../ui/send/collage/state/initialCollageEditorState'
import { renderEditorCollage } from '../ui/send/collage/saving/renderCollage'
import { makePanelFile } from '../ui/send/sending/makePanelFile'
import { CollageReplacer } from '../ui/send/collage/saving/collageReplacer'
import { appStore } from '../ui/appStore'
import { startTestHostAndAccount } from './startTestHostAndAccount'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }

let library: Awaited<ReturnType<typeof startTestHostAndAccount>>
let collectionId: string
const { userCollections, auth } = appStore.getActions()
const steps: string[] = []
const tell = (step: string) => void steps.push(step)

const shown = () =>
  getCollectionDisplayImages(
    appStore.getState().userCollections.collections.find(({ id }) => id === collectionId),
  )
const collages = () => shown().filter(({ processingMode }) => processingMode === 'collage')
const toLandscape = (collage: Collage) => adaptCollageToOrientation(collage, 'landscape')

/** Opens a saved collage in the editor, as the menu item "Edit Collage…" does. */
function reopen(image: Artwork): Collage {
  const edit = { recipe: image.recipe as CollageRecipe, collectionId, image }
  const { collage } = initialCollageEditorState({ edit }, 'landscape')
  return withCurrentLibraryPaths(collage, appStore.getState().userCollections.collections)
}

/** Creates a collection with two photos and a collage of them. */
beforeEach(async () => {
  steps.length = 0
  library = await startTestHostAndAccount([ada])
  await auth.loadUser()
  await auth.login(ada)
  await userCollections.loadUserCollections()
  collectionId = (await userCollections.saveCollection({ name: 'Sea', emoji: '🌊', color: '#2F6B80' })).id
  for (const background of ['#e63c28', '#285ac8']) {
    const localPath = join(library.pictures, `${background.slice(1)}.jpg`)
    await sharp({ create: { width: 640, height: 360, channels: 3, background } }).toFile(localPath)
    await userCollections.addImageThunk({
      collectionId,
      imageData: { original: null, id: localPath, localPath },
    })
  }
  const { collage } = initialCollageEditorState({ images: shown() }, 'landscape')
  const { artwork } = await renderEditorCollage(toLandscape(collage), 'landscape', tell)
  await userCollections.addImageThunk({ collectionId, imageData: artwork })
})
afterEach(async () => {
  await auth.logout()
  await library.server.close()
  vi.restoreAllMocks()
})

test('a changed collage replaces the saved one, and leaves no duplicate after a failed attempt', async () => {
  const [old] = collages()
  const replacer = new CollageReplacer(collectionId, old!)
  const changed = changeSettings(reopen(old!), { gutterPct: 6 })

  const removal = vi
    .spyOn(library.host.library, 'removeLocalArtifact')
    .mockRejectedValueOnce(new Error('Busy'))
  await expect(replacer.replaceAndFindNewEntry(toLandscape(changed), 'landscape', tell)).rejects.toThrow(
    'Busy',
  )
  expect(collages()).toHaveLength(2)
  removal.mockRestore()
  const gaps = () => collages().map(({ recipe }) => (recipe as CollageRecipe).collage.gutterPct)
  const next = await replacer.replaceAndFindNewEntry(toLandscape(changed), 'landscape', tell)
  expect(gaps()).toEqual([6])
  await new CollageReplacer(collectionId, next!).replaceAndFindNewEntry(
    toLandscape(changeSettings(reopen(next!), { gutterPct: 8 })),
    'landscape',
    tell,
  )
  expect(gaps()).toEqual([8])
  expect(shown()).toHaveLength(3)
})

test('a saved collage that is open at two places in the history stays one', async () => {
  const [old] = collages()
  const atTwoPlaces = [6, 8].map((gutterPct) => {
    const replacer = new CollageReplacer(collectionId, old!)
    return () =>
      replacer.replaceAndFindNewEntry(
        toLandscape(changeSettings(reopen(old!), { gutterPct })),
        'landscape',
        tell,
      )
  })
  for (const save of atTwoPlaces) await save()
  expect(collages().map(({ recipe }) => (recipe as CollageRecipe).collage.gutterPct)).toEqual([8])
})

test('a saved collage finds its photos after the library has moved, and can be rendered again', async () => {
  const elsewhere = join(library.pictures, 'elsewhere')
  mkdirSync(elsewhere)
  await library.host.library.updateLibraryPreferences({
    saveFolderPath: elsewhere,
    moveExistingLibrary: true,
  })
  await userCollections.loadUserCollections({ force: true })
  const collage = reopen(collages()[0]!)
  expect(collage.slots.map((slot) => slot?.image.localPath?.startsWith(elsewhere))).toEqual([true, true])

  const { imagePath } = await renderEditorCollage(toLandscape(collage), 'landscape', tell)
  const { data, info } = await sharp(imagePath).raw().toBuffer({ resolveWithObject: true })
  const colorAt = (x: number) => [...data.subarray((1080 * info.width + x) * 3).subarray(0, 3)]
  // The photo that was added last is the first one in the collage.
  expect([colorAt(1000)[2]! > 180, colorAt(2800)[0]! > 200]).toEqual([true, true])
})

test('a collage of only catalogue art can be rendered from its recipe on another computer', async () => {
  const { pictures } = library.host
  let downloads = 0
  vi.spyOn(pictures, 'downloadOriginal').mockImplementation((_url, folder) => {
    const path = join(folder ?? library.pictures, `download-${++downloads}.jpg`)
    copyFileSync(join(library.pictures, '285ac8.jpg'), path)
    return Promise.resolve(path)
  })
  const works = ['boats', 'shore'].map((id) => ({
    id,
    original: { source: 'met', id },
    source: 'met',
    urls: { full: `https://art.example/${id}.jpg` },
  }))
  const { collage } = initialCollageEditorState({ images: works }, 'landscape')
  const { artwork } = await renderEditorCollage(toLandscape(collage), 'landscape', tell)
  await userCollections.addImageThunk({ collectionId, imageData: artwork })

  const row = library.server.person(ada.email).collections[0]!.images.at(-1)!
  expect(row).toMatchObject({ image_source: 'collage', variant_key: artwork.variantKey })
  const { recipe } = row.image_metadata as { recipe: CollageRecipe }
  const remade = await library.host.handlers.call(
    'image.renderCollageRecipe',
    { page: null, fromAssistant: false },
    [recipe],
  )
  expect((await sharp(remade as string).metadata()).width).toBe(3840)
})

test('a saved collage is arranged anew for a screen of the other orientation, unless one of its photos is gone', async () => {
  const [collage] = collages()
  const { filePath } = await makePanelFile(collage!, 'fitted', 'portrait', tell)
  const { data, info } = await sharp(filePath).raw().toBuffer({ resolveWithObject: true })
  expect(info).toMatchObject({ width: 2160, height: 3840 })
  const isRedAt = (x: number, y: number) => data[(y * info.width + x) * 3]! > 150
  // Both photos fill the width of the screen, one above the other. The library lists the newer photo, the blue one,
  // first.
  expect([300, 1080, 1860].flatMap((x) => [isRedAt(x, 1000), isRedAt(x, 2800)])).toEqual(
    Array.from({ length: 3 }, () => [false, true]).flat(),
  )

  for (const { localPath } of shown()) if (localPath !== collage!.localPath) rmSync(localPath!)
  const whole = await makePanelFile(collage!, 'fitted', 'portrait', tell)
  expect(await sharp(whole.filePath).metadata()).toMatchObject({ width: 3840, height: 2160 })
})

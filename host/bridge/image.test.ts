import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeLibrary } from '../library/testLibrary'
import { createTestHostWithPage } from './testHostWindow'

test('on the Mac App Store build, rendering asks for access to the folder before it opens the picture', async () => {
  const { desktop, ask } = createTestHostWithPage({
    buildKind: 'mac-app-store',
    platform: 'darwin',
    onOpenDialog: () => null,
  })
  const noPicture = join(desktop.paths.temp, 'photo.jpg')
  mkdirSync(desktop.paths.temp, { recursive: true })
  writeFileSync(noPicture, 'no picture')
  const folder = join(desktop.paths.pictures, 'Wall')
  await expect(ask('image.renderForFrame', noPicture, {}, folder)).rejects.toThrow(
    'Orvella needs access to "Wall"',
  )
  expect(desktop.callsTo('showOpenDialog')).toHaveLength(1)
  expect(existsSync(noPicture)).toBe(true)
})

test('a picture that can’t be read is logged as an error, with its path', async () => {
  const { desktop, errorLog, ask } = createTestHostWithPage()
  const imagePath = join(desktop.paths.pictures, 'gone.jpg')
  await expect(ask('image.createThumbnail', imagePath)).rejects.toThrow()
  expect(errorLog.getRecentErrors()).toMatchObject([
    { context: { scope: 'createThumbnailBase64', imagePath } },
  ])
})

test('a photo whose library has moved can still be measured', async () => {
  const { desktop, settings, library, ask } = createTestHostWithPage()
  const saveFolder = join(desktop.paths.pictures, 'Art')
  await writeLibrary(saveFolder, { trip: { name: 'Trip', photos: [1] } })
  await settings.updateLibraryPreferences({ saveFolderPath: saveFolder })
  await library.configureLibrary(settings.current().library)
  const outdated = join(desktop.paths.pictures, 'before', 'Collections', 'trip', 'artifacts', '1.jpg')
  expect(await ask('image.getDimensions', outdated)).toMatchObject({ width: 32, height: 18 })
})

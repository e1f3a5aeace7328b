import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { createInProcessPictureWork } from '../images/process/pictureWork'
import { plainPicture } from '../images/testPictures'
import { testFolder } from '../storage/testFolder'
import { createThumbnailMaker } from './previewThumbnails'

test('a preview opens local files only by a `local-file:` address', async () => {
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const file = join(testFolder(), 'a.jpg')
  await plainPicture(400, 200).jpeg().toFile(file)
  const preview = createThumbnailMaker(createInProcessPictureWork())
  expect(await preview(`local-file://${encodeURIComponent(file)}`)).toMatchObject({ mimeType: 'image/jpeg' })
  for (const source of [file, pathToFileURL(file).href]) expect(await preview(source)).toBeNull()
  log.mockRestore()
})

test('a preview shows transparent parts in the colour of paper, as the TV does', async () => {
  const file = join(testFolder(), 'cutOut.png')
  await plainPicture(40, 20).ensureAlpha(0).png().toFile(file)
  const preview = await createThumbnailMaker(createInProcessPictureWork())(
    `local-file://${encodeURIComponent(file)}`,
  )
  const { channels } = await sharp(Buffer.from(preview!.data, 'base64')).stats()
  expect(Math.min(...channels.map(({ min }) => min))).toBeGreaterThan(200)
})

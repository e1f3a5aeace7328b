import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { createTestHost } from '../testHost'
import { plainPicture } from './testPictures'

test('a mat that can’t be removed isn’t cut off on a TV that hangs the other way', async () => {
  const { tvFiles } = createTestHost()
  const localPath = join(testFolder(), 'mat.jpg')
  await plainPicture(2160, 3840).jpeg().toFile(localPath)
  const fileFor = async (processingMode: 'custom-mat' | 'crop') =>
    readFileSync(await tvFiles.make({ localPath, processingMode }, { orientation: 'landscape' }))
  const saved = readFileSync(localPath)
  expect((await fileFor('custom-mat')).equals(saved)).toBe(true)
  expect((await fileFor('crop')).equals(saved)).toBe(false)
})

import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { otherDisks, startLibrary } from './testLibrary'

test('if another computer begins to use a library on this computer’s own disk, both know at once what the other has sent', async () => {
  const saveFolder = join(testFolder(), 'Photos')
  mkdirSync(saveFolder)
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder })
  const sent = { hall: { hash: { contentId: 'MY_F1' } } }
  await library.writeSentFiles(sent)
  expect(await library.readSentFilesOfOtherComputers()).toEqual([])
  // Without other computers, a collection whose folder is missing stays listed: the user has only deleted its files.
  const localInputs = await photos(1)
  await library.appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
  rmSync(join(saveFolder, 'Collections', 'local-1'), { recursive: true })
  expect(await library.getCollectionSummaries()).toHaveLength(2)

  const { library: onLaptop } = await startLibrary({ saveFolder, disks: otherDisks })
  expect(await onLaptop.readSentFilesOfOtherComputers()).toEqual([sent])
  await onLaptop.writeSentFiles({})
  expect(await library.readSentFilesOfOtherComputers()).toEqual([{}])
})

test('another computer shares the library even if the cloud folder hasn’t downloaded its record yet', async () => {
  const saveFolder = testFolder()
  const { library } = await startLibrary({ saveFolder })
  await library.writeSentFiles({})
  expect(await library.hasOtherComputers()).toBe(false)
  writeFileSync(join(saveFolder, 'Collections', 'sent-to-tvs-laptop.json'), '')
  expect(await library.hasOtherComputers()).toBe(true)
})

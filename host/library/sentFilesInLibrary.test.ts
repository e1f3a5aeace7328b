import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { otherDisks, startLibrary } from './testLibrary'

test('if another computer begins to use a library on this computer’s own disk, both know at once what the other has sent', async () => {
  const saveFolder = join(testFolder(), 'Photos')
  mkdirSync(saveFolder)
  const { library, photos, pictures: imageProcessor } = await startLibrary({ saveFolder })
  const sent = { hall: { hash: { contentId: 'MY_F1' } } }
  await library.writeSentFiles('desktop', sent)
  expect(await library.readSentFilesOfOtherComputers('desktop')).toEqual([])
  // As long as nobody shares the library, a collection whose folder the user has deleted stays listed.
  const localInputs = await photos(1)
  await library.appendToLocalCollection({ collectionId: 'local-1', localInputs, imageProcessor })
  rmSync(join(saveFolder, 'Collections', 'local-1'), { recursive: true })
  expect(await library.getCollectionSummaries()).toHaveLength(2)

  const { library: onLaptop } = await startLibrary({ saveFolder, disks: otherDisks })
  expect(await onLaptop.readSentFilesOfOtherComputers('laptop')).toEqual([sent])
  await onLaptop.writeSentFiles('laptop', {})
  expect(await library.readSentFilesOfOtherComputers('desktop')).toEqual([{}])
})

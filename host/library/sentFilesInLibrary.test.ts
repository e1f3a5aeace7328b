import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { otherDisks, startLibrary } from './testLibrary'

test('if another computer uses a library on this computer’s own disk, they tell each other what they have sent', async () => {
  const saveFolder = join(testFolder(), 'Photos')
  mkdirSync(saveFolder)
  const { library } = await startLibrary({ saveFolder })
  const sent = { hall: { hash: { contentId: 'MY_F1' } } }
  await library.writeSentFiles('desktop', sent)
  const { library: onLaptop } = await startLibrary({ saveFolder, disks: otherDisks })
  expect(await onLaptop.readSentFilesOfOtherComputers('laptop')).toEqual([])

  await onLaptop.writeSentFiles('laptop', {})
  expect(await library.readSentFilesOfOtherComputers('desktop')).toEqual([{}])
  await library.writeSentFiles('desktop', sent)
  expect(await onLaptop.readSentFilesOfOtherComputers('laptop')).toEqual([sent])
})

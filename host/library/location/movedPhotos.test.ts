/*
 * Adds one photo to a local collection through bridge calls, moves the whole library, then
 * promotes the collection to another id, and looks for the photo after both moves. The window, the
 * scenes and the automations are given the path from before the moves, so the checks pass only if
 * the host leads an old path to the file's present place.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { ArtworkSnapshot } from '../../../shared/bridge/automations'
import { saveStepArtworkToTempFile } from '../../automations/steps/saveStepArtworkToTempFile'
import { createPageHandlers } from '../../window/pageHandlers'
import { createTestHostWithPage } from '../../bridge/testHostWindow'
import { makeTvFileFromSource } from '../../scenes/sceneSources'
import { testFolder } from '../../storage/testFolder'
import { guest, encodeNumberedPhoto } from '../testLibrary'

test('automations, scenes and the window find a photo after its library or its collection has moved', async () => {
  const { ask, ...host } = createTestHostWithPage()
  const { library, files } = host
  const collectionId = 'local-1'
  const localPath = await files.writeTempFromBytes('photo.jpg', await encodeNumberedPhoto(1))
  await ask('settings.updateLibraryPreferences', { saveFolderPath: testFolder() })
  await ask('collections.convertToLocal', { collectionId, collectionMeta: guest })
  await ask('collections.appendToLocal', { collectionId, localInputs: [{ localPath }] })
  const [photo] = await library.getLocalArtifacts(collectionId)
  // The bytes are read before the first move, because the old path may name no file afterwards.
  const picture = readFileSync(photo!.localPath)

  const isFound = async () => {
    let shown: string | null = null
    await createPageHandlers(host).onLocalFile(photo!.localPath, async (path) => void (shown = path), null)
    const source = { kind: 'local', localPath: photo!.localPath, recipe: null, title: null } as const
    const panel = await makeTvFileFromSource(host, source, null)
    const original = await saveStepArtworkToTempFile(host, photo as unknown as ArtworkSnapshot)
    // The panel file is a newly made picture, so its size is compared, while the other two files
    // must equal the photo byte for byte.
    expect(await host.pictures.getUprightDimensions(panel)).toEqual({ width: 3840, height: 2160 })
    expect(readFileSync(original)).toEqual(picture)
    expect(readFileSync(shown!)).toEqual(picture)
  }
  await ask('settings.updateLibraryPreferences', { saveFolderPath: testFolder(), moveExistingLibrary: true })
  await isFound()
  const promotion = { sourceCollectionId: collectionId, targetCollectionId: '12', userId: 'somebody' }
  await ask('collections.promoteLocalOnly', promotion)
  await isFound()
})

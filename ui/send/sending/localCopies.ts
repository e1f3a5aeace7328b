import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import { appStore } from '../../window/store/appStore'
import { saveImageToDownloads } from '../framing/pictureSteps'

/** Saved while the user wanted no local copies: by path, what the library knows them by. */
const unwanted = new Map<string, { collectionId: string; assetId: string }>()

/** Saves a finished picture. Also before a send, so that it isn't lost when the send fails. */
export async function saveCopy(filePath: string, artwork: Artwork): Promise<string | null> {
  const { savedPath, collectionId, artifact } = await saveImageToDownloads(filePath, artwork)
  if (savedPath && !appStore.getState().imageProcessing.saveLocallyEnabled) {
    unwanted.set(savedPath, { collectionId, assetId: artifact.assetId })
  }
  return savedPath
}

/**
 * Deletes copies that nobody wanted. For pictures that are on their TV and, if a collection was chosen, have a file of
 * their own there. Never fails.
 */
export async function deleteUnwantedCopies(paths: readonly string[]): Promise<void> {
  const copies = paths.flatMap((path) => unwanted.get(path) ?? [])
  if (!copies[0]) return
  for (const path of paths) unwanted.delete(path)
  try {
    for (const { collectionId, assetId } of copies)
      await hostBridge.collections.removeLocalArtifact(collectionId, assetId)
  } catch (error) {
    console.error('The copy of a sent picture stays in the library:', error)
  }
  await appStore.getActions().userCollections.refreshCollectionDesktopState(copies[0].collectionId)
}

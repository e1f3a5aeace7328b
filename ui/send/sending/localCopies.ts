import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import { appStore } from '../../window/store/appStore'
import { fixableReason } from '../../window/toUserMessage'
import { saveImageToDownloads } from '../framing/pictureSteps'

interface Copy {
  collectionId: string
  assetId: string
  isOnTv?: true
}

/** Copies that were saved while their user wanted none, by path. */
const unwanted = new Map<string, Copy>()

/** Whether the user wants local copies of what is sent. */
export const keepsCopies = (): boolean => appStore.getState().imageProcessing.saveLocallyEnabled

/** Saves a finished picture. Also before a send, so that it isn't lost when the send fails. */
export async function saveCopy(filePath: string, artwork: Artwork): Promise<string | null> {
  const { savedPath, collectionId, artifact } = await saveImageToDownloads(filePath, artwork)
  if (savedPath && !keepsCopies()) unwanted.set(savedPath, { collectionId, assetId: artifact.assetId })
  return savedPath
}

/** The picture has reached its TV, so that its copy isn't needed any more. */
export function noteOnTv(savedPath: string | null): void {
  const copy = unwanted.get(savedPath ?? '')
  if (copy) copy.isOnTv = true
}

/**
 * Deletes those of the copies that nobody wants and whose pictures are on their TV. If a collection was chosen, it must
 * have files of its own by then. Answers how many are gone. Never fails.
 */
export async function deleteUnwantedCopies(paths: readonly (string | null | undefined)[]): Promise<number> {
  let deleted = 0
  let downloads: string | null = null
  for (const path of paths) {
    const copy = unwanted.get(path ?? '')
    if (!copy?.isOnTv) continue
    unwanted.delete(path!)
    downloads = copy.collectionId
    try {
      await hostBridge.collections.removeLocalArtifact(copy.collectionId, copy.assetId)
      deleted += 1
    } catch (error) {
      console.error('The copy of a sent picture stays in the library:', error)
    }
  }
  if (downloads) await appStore.getActions().userCollections.refreshCollectionDesktopState(downloads)
  return deleted
}

/** Says why sent pictures couldn't be saved, if their user wanted that. However many they are, it stands there once. */
export function announceUnsaved(failure: unknown, isForCollection: boolean): void {
  if (!isForCollection && !keepsCopies()) return
  const text = fixableReason(failure, "Sent images couldn't be saved on this computer.")
  toast.error(text, { id: 'unsaved' })
}

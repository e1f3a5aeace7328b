import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import { appStore } from '../../store/appStore'
import { fixableReason } from '../../window/toUserMessage'
import { saveImageToDownloads } from '../framing/pictureSteps'

interface Copy {
  collectionId: string
  assetId: string
  isOnTv?: true
}

/** Saved pictures to delete once a TV has them, because the user keeps no local copies. The keys are their paths. */
const unwanted = new Map<string, Copy>()

/** Whether the user wants to keep local copies of sent pictures. */
export const keepsLocalCopies = (): boolean => appStore.getState().imageProcessing.saveLocallyEnabled

/** Saves a finished picture and returns its path. */
export async function saveLocalCopy(filePath: string, artwork: Artwork): Promise<string> {
  const { savedPath, collectionId, artifact } = await saveImageToDownloads(filePath, artwork)
  if (!savedPath) throw new Error("The library didn't say where the picture is.")
  if (!keepsLocalCopies()) unwanted.set(savedPath, { collectionId, assetId: artifact.assetId })
  return savedPath
}

/** Notes that the TV has the picture, so that an unwanted copy can be deleted. */
export function markLocalCopySent({ localPath }: Artwork): void {
  const copy = unwanted.get(localPath ?? '')
  if (copy) copy.isOnTv = true
}

/**
 * Deletes the unwanted copies whose pictures are on the TV. Pictures for a collection must be added to it before this
 * call. Never throws.
 */
export async function deleteUnwantedLocalCopies(saved: readonly Artwork[]): Promise<void> {
  let downloads: string | null = null
  for (const { localPath } of saved) {
    const copy = unwanted.get(localPath ?? '')
    if (!copy?.isOnTv) continue
    unwanted.delete(localPath!)
    downloads = copy.collectionId
    try {
      await hostBridge.collections.removeLocalArtifact(copy.collectionId, copy.assetId)
    } catch (error) {
      console.error('The copy of a sent picture stays in the library:', error)
    }
  }
  if (downloads) await appStore.getActions().userCollections.refreshCollectionDesktopState(downloads)
}

/**
 * Shows why sent pictures couldn't be saved. If the user keeps no local copies, it is only shown for pictures that
 * should be added to a collection. Several calls show one message.
 */
export function announceSaveFailure(failure: unknown, isForCollection: boolean): void {
  if (!isForCollection && !keepsLocalCopies()) return
  const text = fixableReason(failure, "Sent images couldn't be saved on this computer.")
  toast.error(text, { id: 'unsaved' })
}

import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { hostBridge } from '../../bridge'
import { appStore } from '../../appStore'
import { fixableReasonOr } from '../../window/toUserMessage'
import { saveImageToDownloads } from '../../collections/saveImageToDownloads'

interface Copy {
  collectionId: string
  assetId: string
  isOnTv?: true
}

/**
 * Saved pictures that are deleted once a TV has them, because the user doesn't keep local copies. The keys are the
 * paths of the saved files.
 */
const unwanted = new Map<string, Copy>()

/** Whether the user wants to keep local copies of sent pictures. */
export const keepsLocalCopies = (): boolean => appStore.getState().saveLocallyEnabled.value

/**
 * Copies a finished picture into the library's Downloads, and returns the copy's path and hashes. If the user doesn't
 * keep local copies, the copy is deleted once a TV has the picture.
 */
export async function saveLocalCopy(
  filePath: string,
  artwork: Artwork,
): Promise<{ savedPath: string } & Pick<Artwork, 'fileHash' | 'photoHash'>> {
  const { savedPath, collectionId, artifact } = await saveImageToDownloads(filePath, artwork)
  if (!savedPath) throw new Error("The library didn't say where the picture is.")
  const { assetId, fileHash, photoHash } = artifact
  if (!keepsLocalCopies()) unwanted.set(savedPath, { collectionId, assetId })
  return { savedPath, fileHash, photoHash }
}

/**
 * Records that a TV has the picture. If the user doesn't keep local copies, the next call of
 * `deleteSentCopiesUnlessKept` can delete the saved copy.
 */
export function markLocalCopySent({ localPath }: Artwork): void {
  const copy = unwanted.get(localPath ?? '')
  if (copy) copy.isOnTv = true
}

/**
 * Deletes the saved copies that the user doesn't want to keep, if a TV has the pictures. Add the pictures to their
 * collection before you call this. Never throws.
 */
export async function deleteSentCopiesUnlessKept(saved: readonly Artwork[]): Promise<void> {
  const sent = saved.flatMap(({ localPath }) => {
    const copy = unwanted.get(localPath ?? '')
    if (!copy?.isOnTv) return []
    unwanted.delete(localPath!)
    return copy
  })
  if (sent.length === 0) return
  // All copies are in the same collection, the library's Downloads.
  const { collectionId } = sent[0]!
  try {
    // Deletes all copies with one request, because the library writes its whole list for each request.
    await hostBridge.collections.removeLocalArtifact(collectionId, ...sent.map(({ assetId }) => assetId))
  } catch (error) {
    console.error('The copies of sent pictures stay in the library:', error)
  }
  await appStore.getActions().userCollections.refreshCollectionDesktopState(collectionId)
}

/**
 * Tells the user why pictures couldn't be saved on this computer although they were sent. Users who don't keep local
 * copies are only told if the pictures were meant for a collection. Several calls result in a single message.
 */
export function announceSaveFailureIfCopyWanted(failure: unknown, isForCollection: boolean): void {
  if (!isForCollection && !keepsLocalCopies()) return
  const text = fixableReasonOr(failure, "Sent images couldn't be saved on this computer.")
  toast.error(text, { id: 'unsaved' })
}

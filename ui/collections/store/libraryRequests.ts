import type { CollectionState, ConversionRequest } from '../../../shared/bridge/library'
import type { Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import type { UserCollection } from '../userCollection'

/** The metadata that the library stores with a collection's files. */
export const libraryMetadata = (
  collection: UserCollection,
): NonNullable<ConversionRequest['collectionMeta']> => ({
  name: collection.name,
  emoji: collection.emoji,
  description: collection.description,
  color: collection.color,
  isSystemCollection: collection.isSystemCollection,
  isProtected: collection.isProtected,
  isLocalOnly: collection.isLocalOnly,
  userId: collection.userId,
})

/** Adds pictures to the library as files. Photos of this computer are copied, catalogue pictures are rendered. */
export function appendToLibrary(
  collection: UserCollection,
  orientationMode: Orientation,
  { localInputs = [], remoteImages = [] }: Pick<ConversionRequest, 'localInputs' | 'remoteImages'>,
): Promise<CollectionState> {
  return hostBridge.collections.appendToLocal({
    collectionId: collection.id,
    remoteImages,
    localInputs,
    orientationMode: orientationMode || 'landscape',
    collectionMeta: libraryMetadata(collection),
  })
}

/**
 * Throws if the library can't be changed, for example while its drive is disconnected. Call this before a change on the
 * account that the library has to follow.
 */
export async function assertWritable({ id, name }: UserCollection): Promise<void> {
  await hostBridge?.collections.updateMetadata({ collectionId: id, metadata: { name } })
}

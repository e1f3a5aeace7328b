import type { CollectionState, ConversionRequest } from '../../../shared/bridge/library'
import type { Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import type { UserCollection } from '../userCollection'

/** What the library keeps of a collection beside its files. */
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

/** Has the library keep pictures as files: photos of this computer as they are, catalogue pictures rendered. */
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
 * Fails where the library can't be changed, as while its drive is away. Asked before the account is told of a change
 * that the library has to follow.
 */
export async function assertWritable({ id, name }: UserCollection): Promise<void> {
  await hostBridge?.collections.updateMetadata({ collectionId: id, metadata: { name } })
}

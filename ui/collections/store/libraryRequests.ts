import type { CollectionState, ConversionRequest } from '../../../shared/bridge/library'
import type { Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'
import type { UserCollection } from '../userCollection'

/** The metadata that the library stores with a collection's files. */
export const metadataForLibrary = (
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

/** Adds files of this computer (`localInputs`) and catalogue pictures (`remoteImages`) to a collection's files. */
export function addPicturesToLibrary(
  collection: UserCollection,
  orientationMode: Orientation,
  { localInputs = [], remoteImages = [] }: Pick<ConversionRequest, 'localInputs' | 'remoteImages'>,
): Promise<CollectionState> {
  return hostBridge.collections.appendToLocal({
    collectionId: collection.id,
    remoteImages,
    localInputs,
    orientationMode: orientationMode || 'landscape',
    collectionMeta: metadataForLibrary(collection),
  })
}

/**
 * Throws if the library can't be changed, for example because its drive is disconnected. To find out, writes the
 * collection's name to the library. Call this before a change that both the account and the library need.
 */
export async function assertLibraryWritable({ id, name }: UserCollection): Promise<void> {
  await hostBridge.collections.updateMetadata({ collectionId: id, metadata: { name } })
}

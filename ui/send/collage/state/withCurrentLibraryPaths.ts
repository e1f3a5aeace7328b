import type { Artwork } from '../../../../shared/artwork'
import type { UserCollection } from '../../../collections/userCollection'
import type { Collage } from './collage'

/**
 * Updates the paths of those photos in a collage that are files of the library. The paths change when the user moves
 * the library, and when a collection of this computer is added to the account. The photos' ids stay the same.
 */
export function withCurrentLibraryPaths(
  collage: Collage,
  collections: ReadonlyArray<Pick<UserCollection, 'localArtifacts'>>,
): Collage {
  const wanted = new Set(collage.tray.flatMap(({ assetId }) => assetId ?? []))
  if (wanted.size === 0) return collage
  const files = new Map<string, Artwork>()
  for (const { localArtifacts } of collections)
    for (const file of localArtifacts)
      if (file.assetId && wanted.has(file.assetId)) files.set(file.assetId, file)

  const found = new Map<Artwork, Artwork>()
  for (const photo of collage.tray) {
    const file = photo.assetId ? files.get(photo.assetId) : undefined
    if (!file?.localPath || file.localPath === photo.localPath) continue
    const { localPath, urls } = file
    found.set(photo, { ...photo, localPath, urls })
  }
  if (found.size === 0) return collage
  return {
    ...collage,
    tray: collage.tray.map((photo) => found.get(photo) ?? photo),
    slots: collage.slots.map((slot) => slot && { ...slot, image: found.get(slot.image) ?? slot.image }),
  }
}

import type { Artwork } from '../../../../shared/artwork'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { replaceArtworkInAutomations } from '../../../automations/replaceArtworkInAutomations'
import { getCollectionDisplayImages } from '../../../collections/records/collectionDisplayImages'
import { appStore } from '../../../appStore'
import { deleteTempPictureOnceHidden } from '../../sending/deleteTempPictureOnceHidden'
import { collageRecipeAndKey, renderEditorCollage, type AdaptedCollage } from './renderCollage'

/** Replaces a saved collage by its new version, in the collection and in automations. */
export class CollageReplacer {
  /** The entries that still have to be removed from the collection. */
  private readonly outdated: Artwork[]
  private readonly removed: Artwork[] = []
  /** The key of the version that was added last. */
  private addedKey: string | null = null

  constructor(
    private readonly collectionId: string,
    saved: Artwork,
  ) {
    this.outdated = [saved]
  }

  /**
   * Replaces the saved collage, or the version that the last call has added. Adds the new version before it removes the
   * old one, so that nothing is lost. If the removal fails, the next call only repeats the removal. Returns the new
   * version's entry, or null if the collection doesn't list it yet.
   */
  async replaceAndFindNewEntry(
    newVersion: AdaptedCollage,
    orientation: Orientation,
    onStep: (step: string) => void,
  ): Promise<Artwork | null> {
    const { variantKey } = collageRecipeAndKey(newVersion, orientation)
    if (variantKey === null || variantKey !== this.addedKey) {
      // If an earlier call has added a version and then failed, that version is outdated too, because the user has
      // changed the collage since.
      const earlier = this.addedKey && this.findEntry(this.addedKey, this.outdated)
      await this.renderAndAdd(newVersion, orientation, onStep)
      if (earlier) this.outdated.push(earlier)
      this.addedKey = variantKey
    }
    onStep('Updating collection...')
    await this.removeOutdated(variantKey)
    const added = variantKey && this.findEntry(variantKey)
    if (!added) return null
    for (const old of this.removed) {
      setNewVersion(this.collectionId, old, added)
      replaceArtworkInAutomations(old, { ...added, collectionId: this.collectionId }).catch(
        (error: unknown) => console.error("Automations couldn't follow the new version of a collage:", error),
      )
    }
    return added
  }

  private async renderAndAdd(
    shown: AdaptedCollage,
    orientation: Orientation,
    onStep: (step: string) => void,
  ) {
    const { addImageThunk } = appStore.getActions().userCollections
    const { imagePath, artwork } = await renderEditorCollage(shown, orientation, onStep)
    onStep('Updating collection...')
    try {
      await addImageThunk({ collectionId: this.collectionId, imageData: artwork })
    } finally {
      void deleteTempPictureOnceHidden(imagePath)
    }
  }

  private async removeOutdated(newKey: string | null): Promise<void> {
    const { collectionId, outdated, removed } = this
    const { removeImageThunk } = appStore.getActions().userCollections
    while (outdated[0]) {
      const image = latestVersionOf(collectionId, outdated[0])
      // An old entry without a file is only a row on the account. The account finds the row of a collage by its key. If
      // the new version has the same key, it uses the same row, so the row must stay.
      const isStillRight = !image.assetId && image.variantKey === newKey
      if (image.id && !isStillRight) await removeImageThunk({ collectionId, image })
      removed.push(image)
      outdated.shift()
    }
  }

  /** Finds the collection's entry with this key. Ignores the entries in `others`. */
  private findEntry(key: string, others: readonly Artwork[] = []): Artwork | undefined {
    const { collections } = appStore.getState().userCollections
    const images = getCollectionDisplayImages(collections.find(({ id }) => id === this.collectionId))
    return images.find((image) => image.variantKey === key && !others.some(({ id }) => id === image.id))
  }
}

/**
 * The new version of each replaced collage. The window's history can contain several editors with the same collage.
 * When one of the editors has saved a new version, the other editors find that version here.
 */
const newVersions = new Map<string, Artwork>()

const versionKey = (collectionId: string, { id }: Artwork) => `${collectionId} ${id}`

function latestVersionOf(collectionId: string, image: Artwork): Artwork {
  const next = newVersions.get(versionKey(collectionId, image))
  return next ? latestVersionOf(collectionId, next) : image
}

function setNewVersion(collectionId: string, old: Artwork, added: Artwork): void {
  newVersions.set(versionKey(collectionId, old), added)
  // If the user has changed the collage back to an earlier version, the new entry can have that version's id. Without
  // this line, `latestVersionOf` would then go from one version to the other forever.
  newVersions.delete(versionKey(collectionId, added))
}

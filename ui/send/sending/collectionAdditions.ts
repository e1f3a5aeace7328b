import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { SerialQueue } from '../../../shared/serialQueue'
import { tryToReloadCollections } from '../../collections/tryToReloadCollections'
import { findPicturesNotInCollection } from '../../collections/findPicturesNotInCollection'
import type { UserCollection } from '../../collections/userCollection'
import { appStore } from '../../appStore'
import { fixableReasonOr } from '../../window/toUserMessage'

export type ChosenCollection = Pick<UserCollection, 'id' | 'name'>

/** Pictures are added one after another. Otherwise, two sends of the same picture could both add it. */
const queue = new SerialQueue()

/**
 * Adds each picture of a delivery to the chosen collection as soon as the picture is saved, while the next ones are
 * still being prepared.
 */
export class CollectionAdditions {
  /** Saved pictures that aren't in the collection yet. They are added together, once the running addition has ended. */
  private waiting: Artwork[] = []
  private added: Promise<unknown> = Promise.resolve()
  private failure: unknown = null
  private hasReloaded = false

  /**
   * `collection` is null if the pictures are added to no collection. `areSent` is true if they are also sent to a TV. A
   * sent photo isn't added if the collection has it already in the other orientation, because only the TV needs the new
   * version.
   */
  constructor(
    private readonly collection: ChosenCollection | null,
    private readonly areSent: boolean,
  ) {}

  add(saved: Artwork): void {
    if (!this.collection) return
    const { id } = this.collection
    this.waiting.push(saved)
    this.added = queue
      .run(() => this.addMissing(this.waiting.splice(0), id))
      .catch((error: unknown) => {
        console.error('Failed to add saved images to their collection:', error)
        this.failure = error
      })
  }

  /** The collection's current name, because the user may have renamed it since the delivery began. */
  collectionName(): string | null {
    const { collection } = this
    return collection && (findCollection(collection.id) ?? collection).name
  }

  /**
   * Waits until all pictures are added, and then reloads the user's collections. If some pictures couldn't be added,
   * shows an error message and returns false.
   */
  async finishOrShowError(savedCount: number): Promise<boolean> {
    await this.added
    if (savedCount > 0) void tryToReloadCollections()
    if (!this.failure) return true
    const name = this.collectionName()
    const [one, several] = [
      `Image saved, but couldn't be added to ${name}`,
      `Saved images could not be added to ${name}`,
    ]
    toast.error(fixableReasonOr(this.failure, savedCount === 1 ? one : several))
    return false
  }

  /**
   * Adds the pictures that the collection doesn't have already. It may have them because they were sent to another TV
   * before, or because the user repeats an import that was cancelled or has failed.
   */
  private async addMissing(saved: readonly Artwork[], collectionId: string): Promise<void> {
    const find = async () => {
      const collection = findCollection(collectionId)
      return collection ? findPicturesNotInCollection(collection, saved, this.areSent) : [...saved]
    }
    let missing = await find()
    // Loads the collections again, but only once, because another device may have removed pictures that the window
    // still shows in the collection.
    if (missing.length < saved.length && !this.hasReloaded) {
      this.hasReloaded = true
      await tryToReloadCollections()
      missing = await find()
    }
    if (missing.length === 0) return
    const { addImagesBulkThunk } = appStore.getActions().userCollections
    const { errors } = await addImagesBulkThunk({ collectionId, imagesArray: missing })
    // The account can refuse some pictures and accept the others.
    if (errors > 0) throw new Error(`The account refused ${errors} of ${missing.length} pictures`)
  }
}

const findCollection = (collectionId: string) =>
  appStore.getState().userCollections.collections.find(({ id }) => id === collectionId)

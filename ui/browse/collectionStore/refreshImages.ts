import { thunk } from 'easy-peasy'
import type { Artwork } from '../../../shared/artwork'
import { inTurns } from '../../../shared/inTurns'
import { forThisSignIn } from '../../shell/account/forThisSignIn'
import type { UserCollections } from '../../shell/store/userCollections'
import { isLocalOnlyCollection } from '../libraryRecords'
import { inDisplayOrder } from '../mergeCollectionDesktopState'
import { rowsOf, type UserCollection } from '../userCollection'
import { collectionsAtOnce, readAccountRows } from './accountRecords'
import { withChangesSince } from './changesSince'

/** Reads again what the account has in each collection: another device may have changed it. */
export const refreshExternalCollectionImages: UserCollections['refreshExternalCollectionImages'] = thunk(
  async (actions, _, { getState }) => {
    const still = forThisSignIn()
    const before = getState().collections.filter(
      (collection) => !isLocalOnlyCollection(collection) && collection.userId,
    )
    const answers = await inTurns(collectionsAtOnce, before, async (collection) => {
      const rows = await still(readAccountRows(collection.id).catch(() => null))
      return rows && { collection, ...rows }
    })
    const read = new Map(answers.flatMap((answer) => (answer ? [[answer.collection.id, answer]] : [])))

    const refreshed = (collection: UserCollection): UserCollection => {
      const answer = read.get(collection.id)
      if (!answer) return collection
      const present = rowsOf(collection)
      const rows = withChangesSince(rowsOf(answer.collection), present, answer.images)
      // Most of the time nothing has changed, and then nothing is drawn again.
      if (!collection.imagesLoadFailed && isSameList(rows, present)) return collection
      const localArtifacts = inDisplayOrder(collection.localArtifacts, rows)
      return { ...collection, images: rows, remoteImages: rows, localArtifacts, imagesLoadFailed: false }
    }

    for (const { id } of before) {
      const collection = getState().collections.find((one) => one.id === id)
      const answer = read.get(id)
      if (!collection || !answer) continue
      const request = { collection: refreshed(collection), rowsReadAt: answer.readAt }
      await still(
        actions.reconcileSyncedLocalArtifacts(request).catch((error: unknown) => {
          console.error(`[UserCollections] Could not reconcile ${collection.name}:`, error)
          read.delete(id)
        }),
      )
    }
    actions.setCollections(getState().collections.map(refreshed))
    return answers.filter(Boolean).length
  },
)

const isSameList = (left: Artwork[], right: Artwork[]) =>
  left.length === right.length &&
  left.every(
    (image, place) => image.id === right[place]?.id && image.urls?.thumb === right[place]?.urls?.thumb,
  )

import { thunk } from 'easy-peasy'
import { hostBridge } from '../../bridge'
import { sessionStore } from '../../window/account/sessionStore'
import type { UserCollections } from './userCollections'
import { userCollectionsApi } from '../userCollectionsApi'
import { collectionFromDesktopSummary } from '../libraryRecords'
import type { UserCollection } from '../userCollection'
import { toUserCollection } from './accountRecords'
import { createNewCollectionOnAccount } from './createOnAccount'

/** The data of a collection to save. Without an id, it is a new collection. */
export interface CollectionData extends Partial<Pick<UserCollection, 'id' | 'description' | 'images'>> {
  name: string
  emoji: string
  color: string
}

const fields = ['name', 'emoji', 'description', 'color'] as const
type Metadata = Pick<UserCollection, (typeof fields)[number]>

export const saveCollection: UserCollections['saveCollection'] = thunk(
  async (actions, data, { getState, getStoreState, getStoreActions }) => {
    const find = () => getState().collections.find(({ id }) => id === data.id)
    const { name, emoji, color, description = '' } = data
    const metadata = { name, emoji, description, color }

    /** Changes only the metadata, because the pictures may have changed while the form was open. */
    const edit = async (collection: UserCollection): Promise<UserCollection> => {
      if (collection.isProtected) throw new Error('This collection cannot be edited from the desktop app.')
      const keepInLibrary = async (metadata: Metadata) =>
        hostBridge?.collections.updateMetadata({ collectionId: collection.id, metadata })
      let latest = metadata
      if (collection.isLocalOnly) await keepInLibrary(metadata)
      else {
        latest = await withLatestAccountFields(collection, metadata)
        await userCollectionsApi.updateCollection(collection.id, latest)
        await keepInLibrary(latest).catch((error: unknown) =>
          console.error('Could not update desktop collection metadata:', error),
        )
      }
      const edited = { ...(find() ?? collection), ...latest }
      actions.updateCollection(edited)
      if (edited.isPublic) getStoreActions().community.invalidateLists()
      return edited
    }

    const createOnComputer = async (): Promise<UserCollection> => {
      const id = `local-${Date.now()}-${randomText(8)}`
      await hostBridge.collections.convertToLocal({
        collectionId: id,
        remoteImages: [],
        localInputs: [],
        orientationMode: getStoreState().orientationMode.value || 'landscape',
        collectionMeta: { ...metadata, isSystemCollection: false, isProtected: false, isLocalOnly: true },
      })
      return collectionFromDesktopSummary({ id, ...metadata, shareDisabled: true })
    }

    const createOnAccount = async (): Promise<UserCollection> => {
      const known = getState().collections.map(({ id }) => id)
      const { id, user_id } = await createNewCollectionOnAccount(metadata, known)
      const userId = user_id ?? getStoreState().auth.user?.id
      return collectionFromDesktopSummary({ id, ...metadata, userId, type: 'remote', isLocalOnly: false })
    }

    try {
      const collection = find()
      if (collection) return await edit(collection)
      const { sessionSignal } = sessionStore
      const created = await (getStoreState().auth.isAuthenticated ? createOnAccount() : createOnComputer())
      if (!sessionSignal.aborted) actions.addCollection(created)
      return created
    } catch (error) {
      console.error('Error saving collection:', error)
      throw error
    }
  },
)

/**
 * The account only accepts all metadata fields together. For fields that the user hasn't changed, this returns the
 * account's latest values, because another computer may have changed them.
 */
async function withLatestAccountFields(collection: UserCollection, metadata: Metadata): Promise<Metadata> {
  const list = await userCollectionsApi.getUserCollections().catch(() => [])
  const row = list.find(({ id }) => id === collection.id)
  if (!row) return metadata
  const present = toUserCollection(row, '', null)
  const untouched = fields.filter((field) => metadata[field] === collection[field])
  return { ...metadata, ...Object.fromEntries(untouched.map((field) => [field, present[field]])) }
}

const randomText = (length: number) =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('')

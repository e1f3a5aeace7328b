import { thunk } from 'easy-peasy'
import { SerialQueue } from '../../../shared/serialQueue'
import { hostBridge } from '../../bridge'
import { sessionStore } from '../../window/account/sessionStore'
import type { UserCollections } from './userCollections'
import { userCollectionsApi } from '../userCollectionsApi'
import { collectionFromDesktopSummary } from '../records/libraryRecords'
import type { UserCollection } from '../userCollection'
import { toUserCollection } from './readAccount'
import { createNewCollectionOnAccount } from './createOnAccount'

/**
 * The data of a collection to save. If the window has no collection with this id, a new one is created. A missing
 * description deletes the stored one.
 */
export interface CollectionData extends Partial<Pick<UserCollection, 'id' | 'description'>> {
  name: string
  emoji: string
  color: string
}

const fields = ['name', 'emoji', 'description', 'color'] as const
type Metadata = Pick<UserCollection, (typeof fields)[number]>

/** All edits of collections. Each one sends all metadata fields, so two at once would undo each other's changes. */
const edits = new SerialQueue()

export const saveCollection: UserCollections['saveCollection'] = thunk(
  async (actions, data, { getState, getStoreState, getStoreActions }) => {
    const find = () => getState().collections.find(({ id }) => id === data.id)
    const { name, emoji, color, description = '' } = data
    const metadata = { name, emoji, description, color }

    /** Changes only the metadata, because the pictures may have changed while the form was open. */
    const edit = async (collection: UserCollection): Promise<UserCollection> => {
      if (collection.isProtected) throw new Error('This collection cannot be edited from the desktop app.')
      const changedFields = fields.filter((field) => metadata[field] !== collection[field])
      return edits.run(async () => {
        const latest = await latestMetadataOf(find() ?? collection)
        for (const field of changedFields) latest[field] = metadata[field]
        const keepInLibrary = async () =>
          hostBridge.collections.updateMetadata({ collectionId: collection.id, metadata: latest })
        if (collection.isLocalOnly) await keepInLibrary()
        else {
          await userCollectionsApi.updateCollection(collection.id, latest)
          await keepInLibrary().catch((error: unknown) =>
            console.error('Could not update desktop collection metadata:', error),
          )
        }
        const edited = { ...(find() ?? collection), ...latest }
        actions.updateCollection(edited)
        if (edited.isPublic) getStoreActions().community.invalidateLists()
        return edited
      })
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

/** The account's latest metadata, because another computer may have changed it. If it can't be read, the known one. */
async function latestMetadataOf(collection: UserCollection): Promise<Metadata> {
  const list = collection.isLocalOnly ? [] : await userCollectionsApi.getUserCollections().catch(() => [])
  const row = list.find(({ id }) => id === collection.id)
  const { name, emoji, description, color } = row ? toUserCollection(row, '', null) : collection
  return { name, emoji, description, color }
}

const randomText = (length: number) =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('')

import { hostBridge } from '../bridge'
import type { StoreModel } from '../storeModel'
import type { UserCollection } from './userCollection'

type Collection = Pick<
  UserCollection,
  'id' | 'name' | 'type' | 'userId' | 'isSystemCollection' | 'isLocalOnly'
>

/**
 * Returns the collections to which the user can add art: all but plain folders on disk and the Downloads collection.
 */
export function filterPickableCollections<C extends Collection>(collections: readonly C[]): C[] {
  return collections.filter(({ id, name, type, userId, isSystemCollection, isLocalOnly }) => {
    const isFolder = type === 'local' && !isSystemCollection && !userId && !isLocalOnly
    const isDownloads = id === 'system-downloads' || name?.trim().toLowerCase() === 'downloads'
    return !isFolder && !(isSystemCollection && isDownloads)
  })
}

interface SignIn {
  auth: Pick<StoreModel['auth'], 'isAuthenticated' | 'hasResolvedSession'>
}

/**
 * Whether the user has no account, but can have collections all the same, which are kept on this computer. Only the
 * builds for app stores allow that.
 */
export const isStoreBuildGuest = ({ auth }: SignIn): boolean =>
  auth.hasResolvedSession && !auth.isAuthenticated && hostBridge?.isStoreBuild === true

export const canUseCollections = (state: SignIn): boolean =>
  state.auth.isAuthenticated || isStoreBuildGuest(state)

import { hostBridge } from '../bridge'
import type { StoreModel } from '../storeModel'
import type { UserCollection } from './userCollection'

type Collection = Pick<
  UserCollection,
  'id' | 'name' | 'type' | 'userId' | 'isSystemCollection' | 'isLocalOnly'
>

/**
 * Returns the collections that are offered to the user. Leaves out the Downloads collection, and folders of the library
 * that belong neither to a user nor to a guest.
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
 * Whether the user isn't signed in, but can have collections all the same, which are kept on this computer. Only the
 * builds for app stores allow that.
 */
export const isStoreBuildGuest = ({ auth }: SignIn): boolean =>
  auth.hasResolvedSession && !auth.isAuthenticated && hostBridge.isStoreBuild

export const canUseCollections = (state: SignIn): boolean =>
  state.auth.isAuthenticated || isStoreBuildGuest(state)

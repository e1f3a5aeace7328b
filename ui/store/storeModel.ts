import { auth, type Auth } from './auth'
import { collectionSync, type CollectionSync } from '../collections/sync/activeSync'
import { community, type Community } from '../browse/community/community'
import { downloadImages, type DownloadImages } from './downloadImages'
import { imageProgress, type ImageProgress } from './imageProgress'
import { imageSelectionPrompt, type ImageSelectionPrompt } from './imageSelectionPrompt'
import { onboarding, type Onboarding } from './onboarding'
import { preferences, type Preferences } from './preferences'
import { tvManagement, type TvManagement } from './tvManagement'
import { userCollections, type UserCollections } from '../collections/store/userCollections'
import { walls, type Walls } from './walls'

/** The state of the whole window. Each slice has its own file. */
export interface StoreModel extends Preferences {
  tvManagement: TvManagement
  walls: Walls
  onboarding: Onboarding
  auth: Auth
  userCollections: UserCollections
  collectionSync: CollectionSync
  community: Community
  downloadImages: DownloadImages
  imageProgress: ImageProgress
  imageSelectionPrompt: ImageSelectionPrompt
}

/** The initial values come from the page's local storage and from the host's flags. */
export const createStoreModel = (): StoreModel => ({
  ...preferences(),
  tvManagement: tvManagement(),
  walls: walls(),
  onboarding: onboarding(),
  auth: auth(),
  userCollections: userCollections(),
  collectionSync: collectionSync(),
  community: community(),
  downloadImages: downloadImages(),
  imageProgress: imageProgress(),
  imageSelectionPrompt: imageSelectionPrompt(),
})

import { createAuthState, type Auth } from './store/auth'
import { createCollectionSyncState, type CollectionSync } from './collections/sync/activeSync'
import { createCommunityState, type Community } from './browse/community/community'
import { createDownloadedImagesState, type DownloadedImages } from './store/downloadedImages'
import { createProgressCardState, type ImageProgress } from './send/sending/cards/progressCardState'
import { createShowOnTvPromptState, type ShowOnTvPromptState } from './send/sending/cards/showOnTvPromptState'
import { createOnboardingState, type Onboarding } from './store/onboarding'
import { createPreferencesState, type Preferences } from './store/preferences'
import { createTvManagementState, type TvManagement } from './tv/tvManagement'
import { createUserCollectionsState, type UserCollections } from './collections/store/userCollections'
import { createWallsState, type Walls } from './walls/walls'

/** The state that all parts of the window share. */
export interface StoreModel extends Preferences {
  tvManagement: TvManagement
  walls: Walls
  onboarding: Onboarding
  auth: Auth
  userCollections: UserCollections
  collectionSync: CollectionSync
  community: Community
  downloadedImages: DownloadedImages
  imageProgress: ImageProgress
  showOnTvPrompt: ShowOnTvPromptState
}

export const createStoreModel = (): StoreModel => ({
  ...createPreferencesState(),
  tvManagement: createTvManagementState(),
  walls: createWallsState(),
  onboarding: createOnboardingState(),
  auth: createAuthState(),
  userCollections: createUserCollectionsState(),
  collectionSync: createCollectionSyncState(),
  community: createCommunityState(),
  downloadedImages: createDownloadedImagesState(),
  imageProgress: createProgressCardState(),
  showOnTvPrompt: createShowOnTvPromptState(),
})

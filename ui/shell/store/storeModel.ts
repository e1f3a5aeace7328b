import { auth, type Auth } from './auth'
import { onboarding, type Onboarding } from './onboarding'
import { preferences, type Preferences } from './preferences'
import { tvManagement, type TvManagement } from './tvManagement'
import { walls, type Walls } from './walls'

/** The window's one state, a file for each slice. */
export interface StoreModel extends Preferences {
  tvManagement: TvManagement
  walls: Walls
  onboarding: Onboarding
  auth: Auth
}

/** Reads its first values from the window's storage and from the host's flags. */
export const createStoreModel = (): StoreModel => ({
  ...preferences(),
  tvManagement: tvManagement(),
  walls: walls(),
  onboarding: onboarding(),
  auth: auth(),
})

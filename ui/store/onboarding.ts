import { action, thunk, type Action, type Thunk } from 'easy-peasy'
import { hostBridge } from '../bridge'
import { jsonStorage } from '../window/jsonStorage'

const key = 'onboardingComplete'

export interface Onboarding {
  completed: boolean
  setCompleted: Action<Onboarding, boolean>
  /** Shows onboarding again, now and after a restart, until the user has completed it. */
  reset: Thunk<Onboarding>
}

export const createOnboardingState = (): Onboarding => ({
  completed: hostBridge?.flags.onboardingComplete ?? jsonStorage.get(key, false),

  setCompleted: action((state, completed) => {
    jsonStorage.set(key, completed)
    state.completed = completed
  }),

  reset: thunk(async (actions) => {
    actions.setCompleted(false)
    jsonStorage.delete(key)
    try {
      await hostBridge?.window.onboardingReset()
    } catch (error) {
      console.error('Failed to clear onboarding flag from main process:', error)
    }
  }),
})

import { action, thunk, type Action, type Thunk } from 'easy-peasy'
import { hostBridge } from '../bridge'

export interface Onboarding {
  completed: boolean
  setCompleted: Action<Onboarding, boolean>
  /** Shows onboarding again, now and after a restart, until the user has completed it. */
  reset: Thunk<Onboarding>
}

export const createOnboardingState = (): Onboarding => ({
  completed: hostBridge.flags.onboardingComplete,

  setCompleted: action((state, completed) => {
    state.completed = completed
  }),

  reset: thunk(async (actions) => {
    actions.setCompleted(false)
    try {
      await hostBridge.window.onboardingReset()
    } catch (error) {
      console.error('Failed to clear onboarding flag from main process:', error)
    }
  }),
})

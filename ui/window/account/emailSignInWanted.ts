import { jsonStorage } from '../jsonStorage'

/**
 * Set during onboarding if the user wants to sign in by email. The main window, which opens afterwards, then begins
 * with the sign-in form.
 */
export const emailSignIn = {
  isWanted: () => jsonStorage.get('emailSignInWanted', false),
  setWanted: (isWanted: boolean) => jsonStorage.set('emailSignInWanted', isWanted),
}

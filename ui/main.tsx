import { createRoot } from 'react-dom/client'
import './parts/base.css'
import { sessionStore } from './window/account/sessionStore'
import { AppRoot } from './shell/AppRoot'
import { appStore } from './appStore'
import { copyOldSettingsToHost } from './store/copyOldSettingsToHost'
import { answerHostRequests } from './shell/hostRequests'
import { ignoreFirstTouchOfInvisibleButtons } from './window/ignoreFirstTouchOfInvisibleButtons'
import { ignoreKeysOfInputMethods } from './window/ignoreKeysOfInputMethods'
import { ignoreStrayDoubleClicks } from './window/ignoreStrayDoubleClicks'
import { preventPinchFromMagnifyingPage } from './window/preventPinchFromMagnifyingPage'

answerHostRequests()
ignoreStrayDoubleClicks()
ignoreKeysOfInputMethods()
ignoreFirstTouchOfInvisibleButtons()
preventPinchFromMagnifyingPage()
const restored = sessionStore.restore()
if (!['in-sync', 'empty'].includes(restored)) {
  console.log(`[auth] Session restored from saved copy (${restored})`)
}
// Shows the stored user at once. `loadUser` checks the session only later, so the first frames would otherwise show
// "Sign In / Register".
const storedUser = sessionStore.getAccessToken() && sessionStore.getUser()
if (storedUser) appStore.getActions().auth.setUser(storedUser)
void copyOldSettingsToHost(appStore).then(() =>
  createRoot(document.getElementById('root')!).render(<AppRoot />),
)

import { join } from 'node:path'
import { AuthSessionStore } from '../account/authSessionStore'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const authHandlers = ({ desktop, signIn, signInCallbacks, accountSession }: Host): Handlers => {
  const saved = new AuthSessionStore(join(desktop.paths.userData, 'auth-session.json'))
  return {
    'auth.startOAuth': (_context, provider) => signIn.startOAuth(provider),
    'auth.syncSession': (_context, payload) => accountSession.syncAuthenticatedSession(payload),
    'auth.clearSessionUser': () => accountSession.clearSessionUser(),
    'auth.pendingCallback': () => signInCallbacks.getPending(),
    'auth.callbackTaken': () => signInCallbacks.forgetPending(),

    'auth.readSavedSession': () => ({ ok: true, session: saved.read() }),
    'auth.saveSession': (_context, session) => {
      saved.save(session)
      return { ok: true }
    },
    'auth.clearSavedSession': (_context, marker) => {
      saved.clear(marker)
      return { ok: true }
    },
  }
}

import { join } from 'node:path'
import { askAccountServer } from '../account/askAccountServer'
import { AuthSessionStore } from '../signIn/authSessionStore'
import type { Host } from '../host'
import type { Handlers } from './registry'

/** How long the host waits for the account server. The window waits just as long for the host. */
const TIMEOUT_MS = 30_000

export const authHandlers = ({
  desktop,
  signIn,
  signInCallbacks,
  accountSession,
  configuration,
}: Host): Handlers => {
  const saved = new AuthSessionStore(join(desktop.paths.userData, 'auth-session.json'))
  return {
    'auth.startOAuth': (_context, provider) => signIn.startOAuth(provider),
    'auth.syncSession': (_context, payload) => accountSession.syncAuthenticatedSession(payload),
    'auth.clearSessionUser': () => accountSession.clearSessionUser(),
    'auth.postOnce': async (_context, path, body, authorization) => {
      if (!path.startsWith('/api/')) throw new Error('Unknown path')
      const sent = { method: 'POST', authorization, body }
      const { status, text } = await askAccountServer(configuration.accountServer + path, sent, TIMEOUT_MS)
      return { status, text }
    },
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

import { join } from 'node:path'
import { fetchFromAccountServer } from '../account/fetchFromAccountServer'
import { AuthSessionStore } from '../signIn/authSessionStore'
import { RefreshTokens } from '../signIn/refreshTokens'
import type { Host } from '../host'
import type { Handlers } from './registry'

/** How long the host waits for the account server. The window waits no longer than 30 seconds for the host. */
const TIMEOUT_MS = 35_000

export const authHandlers = ({
  desktop,
  signIn,
  signInCallbacks,
  accountSession,
  configuration,
}: Host): Handlers => {
  const saved = new AuthSessionStore(join(desktop.paths.userData, 'auth-session.json'))
  const refreshTokens = new RefreshTokens(saved)
  return {
    'auth.startOAuth': (_context, provider) => signIn.startOAuth(provider),
    'auth.syncSession': (_context, payload) => accountSession.syncAuthenticatedSession(payload),
    'auth.clearSessionUser': () => accountSession.clearSessionUser(),
    'auth.askAccountServer': async (_context, { method, path, authorization, body }) => {
      // Refuses paths such as "@example.com", which would send the access token to another server.
      if (!path.startsWith('/')) throw new Error('Unknown path')
      const send = (sent: unknown) =>
        fetchFromAccountServer(
          configuration.accountServer + path,
          { method, authorization, body: sent },
          TIMEOUT_MS,
        )
      const { refresh_token: token, ...fields } = (body ?? {}) as Record<string, unknown>
      const answer =
        typeof token === 'string'
          ? refreshTokens.exchangeOnce(token, path, (unused) => send({ ...fields, refresh_token: unused }))
          : send(body)
      if (method !== 'GET') desktop.finishBeforeExit(answer)
      const { status, text } = await answer
      return { status, text }
    },
    'auth.pendingCallback': () => signInCallbacks.getLastResult(),
    'auth.callbackTaken': () => signInCallbacks.forgetLastResult(),

    'auth.readSavedSession': () => ({ ok: true, session: saved.read() }),
    'auth.saveSession': (_context, session) => {
      saved.save(refreshTokens.withUnusedTokens(session))
      return { ok: true }
    },
    'auth.clearSavedSession': (_context, marker) => {
      saved.clear(marker)
      return { ok: true }
    },
  }
}

import type { SessionSync } from '../../shared/bridge/account'
import type { SessionUser } from '../../shared/bridge/settings'
import type { SchedulerService } from '../automations/schedulerService'
import type { Tray } from '../desktop/tray/tray'
import type { AppSettingsService } from '../storage/appSettingsService'
import { normalizeSessionUser } from '../storage/settingsRecord'
import type { AccountClient } from '../account/accountClient'
import type { AccountDataSync } from '../account/accountDataSync'
import { loggableMessageOf } from '../storage/toLoggable'
import type { SignInCallbacks } from './signInCallbacks'

interface Services {
  settings: AppSettingsService
  account: AccountClient
  accountDataSync: AccountDataSync
  callbacks: Pick<SignInCallbacks, 'forgetLastResult'>
  scheduler: SchedulerService
  tray: Pick<Tray, 'updateTrayContextMenu'>
}

/** Tells the host's services who is signed in. The window reports each sign-in, token refresh and sign-out here. */
export class AccountSession {
  constructor(private readonly services: Services) {}

  /**
   * Passes the new session to all services, and then syncs this computer's data with the account. Returns the signed-in
   * user even if the sync fails, or null after a sign-out.
   */
  async syncAuthenticatedSession(payload: SessionSync): Promise<SessionUser | null> {
    const { settings, account, accountDataSync, callbacks, scheduler, tray } = this.services
    const user = normalizeSessionUser(payload && 'user' in payload ? payload.user : payload)
    const before = settings.current().auth.sessionUser
    const stored = settings.updateSessionUser(user)
    account.setSession(user, payload?.accessToken)
    const armed = scheduler.setSessionUser(user)
    if (user) callbacks.forgetLastResult()
    if (user && user.id !== before?.id) accountDataSync.addLocalTvsAtNextSync(user.id)
    await Promise.all([stored, armed])

    try {
      await accountDataSync.syncAll()
    } catch (error) {
      console.warn(`Failed to hydrate account state from cloud: ${loggableMessageOf(error)}`)
    }
    await tray.updateTrayContextMenu()
    return user
  }

  /** Tells all services that nobody is signed in. Doesn't delete the session that `AuthSessionStore` has saved. */
  async clearSessionUser(): Promise<{ ok: true }> {
    const { settings, account, scheduler, tray } = this.services
    const cleared = settings.clearSessionUser()
    account.clearSession()
    await Promise.all([cleared, scheduler.setSessionUser(null)])
    await tray.updateTrayContextMenu()
    return { ok: true }
  }
}

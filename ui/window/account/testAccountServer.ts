import { startAccountServer, type AccountServer } from '../../../simulators/account/accountServer'
import type { InitialAccount } from '../../../simulators/account/initialState'

/** Starts a simulated account server, which this page uses from now on. */
export async function startTestAccountServer(people: InitialAccount[]): Promise<AccountServer> {
  const server = await startAccountServer({ people })
  window.hostValues = { ...window.hostValues!, accountServer: server.origin }
  return server
}

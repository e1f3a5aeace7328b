import { expect, onTestFinished } from 'vitest'
import { startAccountServer } from '../simulators/account/accountServer'
import { testFolder } from './storage/testFolder'
import { eventually } from '../script/eventually'
import { createTestComputer } from './testComputer'

export const anna = { email: 'anna@home.example', password: 'gallery' }
export const ben = { email: 'ben@home.example', password: 'sunset' }

export type Computer = ReturnType<typeof createTestComputer>

/** Starts a simulated account server. `computer` adds a computer that syncs with it. */
export async function startTestAccountServer() {
  const server = await startAccountServer({ people: [anna, ben] })
  onTestFinished(() => server.close())
  /** The requests that the server has received for TVs and automations, such as "GET /api/user-tvs". */
  const tvAndAutomationRequests = () =>
    server.requests
      .filter(({ path }) => /^.api.user-(tvs|automations)/.test(path))
      .map(({ method, path }) => `${method} ${path}`)

  async function tokenOf(person: typeof anna): Promise<string> {
    const login = { method: 'POST', body: JSON.stringify(person) }
    const answer = await fetch(`${server.origin}/api/auth/login`, login)
    return ((await answer.json()) as { session: { access_token: string } }).session.access_token
  }

  return {
    server,
    tvAndAutomationRequests,
    anna: server.person(anna.email),
    ben: server.person(ben.email),
    computer: (options: Partial<Parameters<typeof createTestComputer>[0]> = {}) =>
      createTestComputer({ accountServer: server.origin, folder: testFolder(), ...options }),
    accountTvs: () => server.person(anna.email).tvList.tvs.map(({ deviceKey }) => deviceKey),
    /** Reports a sign-in or a token refresh to the host, as the window does. */
    async report(here: Computer, person = anna) {
      const { id, email } = server.person(person.email)
      const user = await here.session.syncAuthenticatedSession({
        user: { id, email },
        accessToken: await tokenOf(person),
      })
      await here.settled()
      return user
    },
    /** Resolves when the server gets its next request about TVs or automations. */
    async nextRequest() {
      const before = tvAndAutomationRequests().length
      await eventually(() => expect(tvAndAutomationRequests().length).toBeGreaterThan(before))
    },
  }
}

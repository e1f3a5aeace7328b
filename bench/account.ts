import { closeSync, fsyncSync, mkdtempSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { AuthSessionStore } from '../host/signIn/authSessionStore'
import { createTestComputer } from '../host/testComputer'
import type { Automation } from '../shared/bridge/automations'
import { startAccountServer } from '../simulators/account/accountServer'
import { startWebServer } from '../simulators/web/webServer'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'

const person = { email: 'bench@home.example', password: 'stopwatch' }

/**
 * Reporting the user's new access token to the host, as the window does whenever it gets one. The host then reads 10
 * TVs and 100 automations from an account server that needs 50 ms for each request. Baseline: only requesting the lists
 * of TVs, automations and walls.
 */
export async function measureReportingTokenToHost(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const server = await startAccountServer({ people: [person] })
  try {
    const { id, automations, tvList } = server.person(person.email)
    for (let i = 0; i < 10; i++)
      tvList.tvs.push({ ip: `192.168.77.${21 + i}`, deviceKey: `tv-${i}`, name: `TV ${i}` })
    for (let i = 0; i < 100; i++) automations.push({ ...automation, id: `automation-${i}` })
    const login = await fetch(`${server.origin}/api/auth/login`, {
      method: 'POST',
      body: JSON.stringify(person),
    })
    const accessToken = ((await login.json()) as { session: { access_token: string } }).session.access_token
    const { session } = createTestComputer({ accountServer: server.origin, folder })
    const report = () => session.syncAuthenticatedSession({ user: { id }, accessToken })
    const bare = async (path: string) =>
      (await fetch(server.origin + path, { headers: { Authorization: `Bearer ${accessToken}` } })).json()
    server.fault('/api/*', { delayMs: 50 })
    return await compareWithBaseline(20, report, async () => {
      await Promise.all([bare('/api/user-automations'), bare('/api/user-tvs')])
      await bare('/api/user-walls')
    })
  } finally {
    await server.close()
    rmSync(folder, { recursive: true })
  }
}

/**
 * Saving new tokens. The window waits until they are saved. Baseline: writing, flushing and renaming one file. Both
 * measurements include one request to a server.
 */
export async function measureSavingSession(): Promise<Comparison> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const store = new AuthSessionStore(join(folder, 'auth-session.json'))
  const session = {
    accessToken: 'a'.repeat(900),
    refreshToken: 'r'.repeat(40),
    user: { id: 'u1' },
    savedAt: 1,
  }
  const host = await startWebServer(({ path }) => {
    if (path === '/ours') store.save(session)
    else writeAndFlush(join(folder, 'baseline'), JSON.stringify(session))
    return { body: { ok: true } }
  })
  const ask = async (path: string) => (await fetch(host.origin + path)).json()
  try {
    return await compareWithBaseline(
      200,
      () => ask('/ours'),
      () => ask('/baseline'),
    )
  } finally {
    await host.close()
    rmSync(folder, { recursive: true })
  }
}

function writeAndFlush(path: string, text: string): void {
  const file = openSync(`${path}.tmp`, 'w', 0o600)
  writeFileSync(file, text)
  fsyncSync(file)
  closeSync(file)
  renameSync(`${path}.tmp`, path)
}

const automation: Partial<Automation> = {
  name: 'Good morning',
  enabled: true,
  storageScope: 'account',
  targetType: 'primary-tv',
  cronExpression: '0 7 * * *',
  action: { type: 'set-brightness', params: { value: 7 } },
}

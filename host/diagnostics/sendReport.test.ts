import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startAccountServer } from '../../simulators/account/accountServer'
import { startTeamChatServer } from '../../simulators/chat/teamChatServer'
import { startHome } from '../../simulators/home'
import { createTestHostWithTvs } from '../bridge/testHostWindow'
import { createLogFolder } from '../storage/logFolder'
import { textSection } from './slackMessage'
import { postToSlack } from './slackWebhook'
import { sendReport } from './sendReport'

const logs = (['log', 'warn', 'error'] as const).map((level) => vi.spyOn(console, level))
for (const log of logs) log.mockImplementation(() => {})

const ada = { email: 'ada@home.example', password: 'gallery' }

/** Opens a window that is connected to a TV. The TV's name contains a Slack command that would notify everybody. */
async function atHome({ isSignedIn = true } = {}) {
  const [home, account, chat] = await Promise.all([
    startHome({ tvs: [{ kind: 'frame-2024', person: 'allows' }] }),
    startAccountServer({ people: [ada] }),
    startTeamChatServer(),
  ])
  const window = createTestHostWithTvs(home.lan, { accountServer: account.origin })
  onTestFinished(async () => {
    window.close()
    home.stop()
    await Promise.all([account.close(), chat.close()])
  })
  const { host, ask } = window
  const tv = home.tvs[0]!
  host.configuration.chatWebhook = chat.webhook
  const saved = { ip: tv.ip, deviceKey: 'living', customName: '<!channel> & Co' }
  await window.saveTvs(saved)
  await ask('tvConnection.connect', saved)

  const login = await fetch(`${account.origin}/api/auth/login`, { method: 'POST', body: JSON.stringify(ada) })
  const accessToken = ((await login.json()) as { session: { access_token: string } }).session.access_token
  const user = { id: account.person(ada.email).id, email: ada.email }
  if (isSignedIn) await ask('auth.syncSession', { user, accessToken })
  const secrets = {
    accessToken,
    pairing: [...tv.pairing.tokens.keys()][0]!,
    webhook: new URL(chat.webhook).pathname,
  }
  return { ...window, tv, account, chat, secrets }
}

const textsOf = (blocks: unknown[]): string[] =>
  (blocks as { text?: { text: string }; fields?: { text: string }[] }[]).flatMap(({ text, fields }) =>
    [text, ...(fields ?? [])].flatMap((part) => part?.text ?? []),
  )

test('a report reaches the account server and the chat, without secrets and without Slack commands', async () => {
  const { ask, host, desktop, account, chat, secrets } = await atHome()
  host.errorLog.captureTvConnectionError('broken '.repeat(700), 'websocket_error', null, {
    url: `wss://tv/?token=${secrets.pairing}`,
  })
  const answer = await ask('diagnostics.sendReport', { email: 'ada@home.example', autoReconnect: true })
  const [kept] = account.state.reports as { id: string; report: object }[]
  expect(answer).toEqual({ success: true, reportId: kept!.id })
  expect(kept!.report).toMatchObject({
    connection: {
      currentState: 'authorized',
      autoReconnectEnabled: true,
      httpConnectivity: { reachable: true },
    },
    network: { isCrossSubnet: false },
    artDiagnostics: { artListSummary: { totalCount: 14 }, thumbnailProbeResults: [{ success: true }, {}] },
    savedTvs: [{ name: '<!channel> & Co', isPrimary: true, isCurrent: true }],
    multiTv: { tvs: [{ name: '<!channel> & Co' }] },
    recentTvErrors: [{ errorType: 'websocket_error' }],
    userEmail: 'ada@home.example',
  })

  const texts = textsOf(chat.messages[0]!.blocks)
  expect(texts.join('\n')).toContain('*&lt;!channel&gt; &amp; Co*')
  expect(texts.join('\n')).not.toMatch(/[<>]/)
  expect(texts.find((text) => text.startsWith('*Key Findings:*'))).toHaveLength(2900)

  const logFolder = createLogFolder(desktop.paths.home)
  const logFiles = readdirSync(logFolder).map((name) => readFileSync(join(logFolder, name), 'utf8'))
  expect(logFiles.join()).toContain('broken')
  const told = JSON.stringify([kept, chat.messages, logFiles, logs.map((log) => log.mock.calls)])
  for (const [name, secret] of Object.entries(secrets)) expect(told.includes(secret), name).toBe(false)
})

const heavy = { includeHeavyDiagnostics: true }

test.each<[string, (at: Awaited<ReturnType<typeof atHome>>) => void]>([
  ['returns an error', ({ chat }) => chat.fault('/services/*', { status: 500 })],
  ['doesn’t answer', ({ chat }) => chat.fault('/services/*', { silent: 'at once' })],
  [
    'has a malformed address',
    ({ host, secrets }) => (host.configuration.chatWebhook = `chat${secrets.webhook}`),
  ],
  ['has no address', ({ host }) => (host.configuration.chatWebhook = '')],
])(
  'if the chat %s, the report is still stored, and no log contains the chat’s address',
  async (_how, spoil) => {
    const window = await atHome()
    spoil(window)
    const { host, account, secrets } = window
    const report = await sendReport(host, host.pool.connectedTv, null, heavy, 50)
    expect(report).toMatchObject({ success: true, reportId: account.state.reports[0]!.id })
    expect(logs[2]!.mock.lastCall![0]).toBe('Failed to deliver diagnostic report to Slack:')
    expect(JSON.stringify(logs.map((log) => log.mock.calls))).not.toContain(secrets.webhook)
  },
)

test('a report fails if the account server doesn’t confirm it, and before any request if the user is signed out', async () => {
  const { ask, tv, account, secrets } = await atHome({ isSignedIn: false })
  const failure = { success: false, error: 'Failed to send diagnostic report' }
  const before = [tv.eventLog.events.length, account.requests.length]
  expect(await ask('diagnostics.sendReport')).toEqual(failure)
  expect([tv.eventLog.events.length, account.requests.length]).toEqual(before)

  const user = { id: account.person(ada.email).id, email: ada.email }
  await ask('auth.syncSession', { user, accessToken: secrets.accessToken })
  account.fault('/api/diagnostics/reports', { body: 'ok' })
  expect(await ask('diagnostics.sendReport')).toEqual(failure)
})

test('a long report is split into several chat messages, and the first failure stops the rest', async () => {
  const chat = await startTeamChatServer()
  onTestFinished(() => chat.close())
  const blocks = Array.from({ length: 81 }, (_, i) => textSection(`block ${i}`))
  await postToSlack({ blocks }, chat.webhook, 1000)
  expect(
    chat.messages.map(({ blocks: [first], blocks: { length } }) => [textsOf([first])[0], length]),
  ).toEqual([
    ['block 0', 40],
    ['*Desktop Diagnostic Report (continued 2/3)*', 41],
    ['*Desktop Diagnostic Report (continued 3/3)*', 2],
  ])
  chat.fault('/services/*', { status: 500, times: 1 })
  await expect(postToSlack({ blocks }, chat.webhook, 1000)).rejects.toThrow('Slack webhook failed (500)')
  expect(chat.messages).toHaveLength(3)
})

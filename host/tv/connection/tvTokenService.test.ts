import { expect, onTestFinished, test, vi } from 'vitest'
import { startHome } from '../../../simulators/home'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { createTestTvServices } from '../testTvServices'
import type { TvTimeLimits } from '../timeLimits'

vi.spyOn(console, 'warn').mockImplementation(() => {})

const tv = { ip: '192.168.77.21', name: 'Living Room' }
const DAY = 24 * 60 * 60 * 1000

async function start(options: TvOptions, limits?: Partial<TvTimeLimits>) {
  const home = await startHome({ tvs: [{ kind: 'frame-2024', ...options }] })
  onTestFinished(() => home.stop())
  const link = createTestTvServices(home.lan, limits)
  const events: string[] = []
  const { tokens } = link.services
  const ask = () => tokens.ensureTokenForTV(tv, ({ type }) => void events.push(type))
  return { link, tokens, ask, events, screen: home.tvs[0]! }
}

test('a token is requested once, stored for thirty days, and deleted together with its TV', async () => {
  const { link, tokens, ask, events, screen } = await start({ tokenComesLate: true, person: 'allows' })
  const [one, two] = await Promise.all([ask(), tokens.ensureTokenForTV(tv)])
  expect(two).toBe(one)
  expect([...screen.pairing.tokens.keys()]).toEqual([one])
  expect(events).toEqual(['token_waiting_for_approval', 'token_acquisition_succeeded'])

  const record = link.stored.get('tv_token_manual:192.168.77.21') as { expiresAt: number; acquiredAt: number }
  expect(record).toMatchObject({ token: one, tvIp: tv.ip, tvName: tv.name })
  expect(record.expiresAt - record.acquiredAt).toBe(30 * DAY)
  expect(await tokens.getStoredToken({ ip: tv.ip })).toBe(one)

  await tokens.forgetRemovedTvs([{ ip: tv.ip }, { ip: '192.168.77.22' }], [{ ip: '192.168.77.22' }])
  expect(await tokens.getStoredToken(tv)).toBeNull()
  expect(await tokens.getStoredToken({ ip: tv.ip })).toBeNull()

  link.stored.set('tv_token_manual:192.168.77.21', { ...record, expiresAt: Date.now() - 1 })
  expect(await tokens.getStoredToken(tv)).toBeNull()
  expect(await tokens.ensureTokenForTV(tv)).not.toBe(one)
})

test.each([
  { plan: { event: 'ms.channel.unauthorized' }, told: 'token_acquisition_rejected' },
  { plan: { event: 'ms.channel.timeout' }, told: 'token_acquisition_timed_out' },
  { plan: { silent: true }, told: 'token_acquisition_timed_out' },
  { plan: { event: 'ms.error' }, told: null },
  { plan: { event: 'close' }, told: null },
])(
  'if a TV gives no token, listeners get the reason, and only a Deny counts as a refusal: $plan',
  async ({ plan, told }) => {
    const { link, ask, events, screen } = await start({}, 'silent' in plan ? { tokenApproval: 60 } : {})
    screen.planAnswer('token channel', plan)
    expect(await ask()).toBeNull()
    expect(events).toEqual(['token_waiting_for_approval', ...(told ? [told] : [])])
    const afterRestart = createTestTvServices(link.services.lan, {}, link.stored).services.tokens
    expect(afterRestart.hasRefused(tv)).toBe(told === 'token_acquisition_rejected')
  },
)

test('a TV that is off gives no token, and the log says why', async () => {
  const { link, ask, events, screen } = await start({})
  screen.setPower('standby')
  expect(await ask()).toBeNull()
  expect(events).toEqual(['token_waiting_for_approval'])
  expect(link.logged).toMatchObject([['Token acquisition failed', 'token_acquisition_error', tv, {}]])
})

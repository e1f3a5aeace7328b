import { expect, onTestFinished, test, vi } from 'vitest'
import { startHome } from '../../../../simulators/home'
import type { TvOptions } from '../../../../simulators/tv/simulatedTv'
import { eventually } from '../../../../script/eventually'
import { createTestTvServices } from '../../testTvServices'
import type { TvTimeLimits } from '../../timeLimits'

const tv = { ip: '192.168.77.21', name: 'Living Room' }

async function start(options: TvOptions, limits?: Partial<TvTimeLimits>) {
  const home = await startHome({ tvs: [{ kind: 'frame-2024', ...options }] })
  onTestFinished(() => home.stop())
  const link = createTestTvServices(home.lan, limits)
  const { tokens } = link.services
  const onQuestion = vi.fn()
  const ask = () => tokens.requestAndStoreToken(tv, onQuestion)
  return { link, tokens, ask, onQuestion, screen: home.tvs[0]! }
}

test('a token is requested once, and deleted together with its TV', async () => {
  const { link, tokens, ask, onQuestion, screen } = await start({ tokenComesLate: true, person: 'allows' })
  const [one, two] = await Promise.all([ask(), ask()])
  expect(two).toBe(one)
  expect([...screen.pairing.tokens.keys()]).toEqual([one])
  expect(onQuestion).toHaveBeenCalledTimes(2)

  const record = link.stored.get('tv_token_manual:192.168.77.21')
  expect(record).toMatchObject({ token: one, tvIp: tv.ip, tvName: tv.name, expiresAt: expect.any(Number) })
  expect(await tokens.getStoredToken({ ip: tv.ip })).toBe(one)

  await tokens.forgetRemovedTvs([{ ip: tv.ip }, { ip: '192.168.77.22' }], [{ ip: '192.168.77.22' }])
  expect(await tokens.getStoredToken(tv)).toBeNull()
  expect(await tokens.getStoredToken({ ip: tv.ip })).toBeNull()
})

test.each([
  { plan: { event: 'ms.channel.unauthorized' }, reason: 'denied' },
  { plan: { event: 'ms.channel.timeout' }, reason: 'ignored' },
  { plan: { silent: true }, reason: 'ignored' },
  { plan: { event: 'ms.error' }, reason: 'unknown' },
  { plan: { event: 'close' }, reason: 'unknown' },
])('if a TV gives no token, the error says why: $plan', async ({ plan, reason }) => {
  const { ask, screen } = await start({}, 'silent' in plan ? { tokenApproval: 60 } : {})
  screen.planAnswer('token channel', plan)
  await expect(ask()).rejects.toMatchObject({ name: 'NotAllowedError', reason })
})

test('a token that the TV sends as a number is accepted', async () => {
  const { ask, screen } = await start({})
  screen.planAnswer('token channel', { silent: true })
  const token = ask()
  await eventually(() => expect(screen.channels.clients.size).toBe(1))
  screen.sendFrameToClients('{"event":"ms.channel.connect","data":{"token":12345678}}')
  expect(await token).toBe('12345678')
})

test('a TV that is off gives no token, and the log says why', async () => {
  const { link, ask, screen } = await start({})
  screen.setPower('standby')
  await expect(ask()).rejects.toMatchObject({ reason: 'unknown' })
  expect(link.logged).toMatchObject([['Token acquisition failed', 'token_acquisition_error', tv, {}]])
})

test("after a TV has got a new key, another TV with the old key doesn't get its token", async () => {
  const { tokens } = await start({})
  await tokens.storeToken(tv, 'secret')
  await tokens.changeTvKey('manual:192.168.77.21', 'uuid:1')
  expect(await tokens.getStoredToken({ ...tv, deviceKey: 'uuid:1' })).toBe('secret')
  expect(await tokens.getStoredToken(tv)).toBeNull()
})

import { expect, onTestFinished, test, vi } from 'vitest'
import type { SavedTv } from '../../../shared/bridge/settings'
import type { JsonObject } from '../../../shared/jsonObject'
import { startHome } from '../../../simulators/home'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { openTestWindow } from '../../bridge/testWindow'
import { soon } from '../../testWait'
import { AssistantTv, callingApp } from '../assistantTv'
import type { Invoke, ToolContext } from './context'
import { tvTools } from './tvTools'

for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})

/** A window on the first of several TVs, and the tools of AI apps. */
async function start(...others: TvOptions[]) {
  const home = await startHome({ tvs: [{ kind: 'frame-2022', person: 'allows' }, ...others] })
  const { host, askAsAssistant, close } = openTestWindow(home.lan)
  onTestFinished(() => {
    close()
    home.stop()
  })
  const saved = home.tvs.map(({ ip, name, id }) => ({ ip, name, deviceKey: id }) as SavedTv)
  await host.settings.updateTvPreferences({ selectedTVs: saved })
  await askAsAssistant('tvConnection.connect', saved[0])
  const tools = tvTools({
    invoke: askAsAssistant as unknown as Invoke,
    askRenderer: async (_op: string, args?: JsonObject) => saved.find(({ name }) => name === args?.name),
    tv: new AssistantTv(host),
  } as Partial<ToolContext> as ToolContext)
  const call = (app: string, tool: string, args = {}) => callingApp.run(app, () => tools[tool]!(args))
  return { home, saved, call, ask: askAsAssistant }
}

test.each([['frame-2022'], ['frame-2024']] as const)(
  'While a %s asks its viewer, assistants hear so at once, and nobody takes the connection away',
  async (kind) => {
    const { home, saved, call, ask } = await start({ kind })
    const bedroom = home.tvs[1]!
    // Whoever asks now finds the connection on its way.
    bedroom.next('device information', { delayMs: 500 }, 3)
    const connecting = call('claude', 'connect_tv', { tv_name: 'Bedroom' })
    await soon(() => expect(bedroom.diary.events).not.toHaveLength(0))
    expect(await call('claude', 'get_tv_status')).toMatchObject({ state: 'awaiting_authorization' })
    expect(await ask('tvConnection.connect', saved[0], null, { unlessNeeded: true })).toMatchObject({
      reason: 'needed',
    })
    const again = call('claude', 'connect_tv', { tv_name: 'Bedroom' })
    bedroom.allow()
    expect(await connecting).toEqual({ connected: true, tv_name: 'Bedroom' })
    expect(await again).toEqual({ connected: true, tv_name: 'Bedroom' })
    expect(await call('claude', 'get_tv_status')).toMatchObject({ connected: true, tv_name: 'Bedroom' })
  },
)

test('No assistant waits for the viewer of a TV that has forgotten Orvella', async () => {
  const { home, saved, call, ask } = await start({ kind: 'frame-2022' })
  const bedroom = home.tvs[1]!
  bedroom.allow()
  expect(await call('claude', 'connect_tv', { tv_name: 'Bedroom' })).toMatchObject({ connected: true })
  await ask('tvConnection.connect', saved[0])
  bedroom.forgetClients()
  const [status, art] = await Promise.allSettled([
    call('claude', 'get_tv_status'),
    call('claude', 'list_tv_art'),
  ])
  expect(status).toMatchObject({ value: { connected: false, state: 'awaiting_authorization' } })
  expect(art).toMatchObject({ reason: { message: expect.stringContaining('No TV is connected') } })
  expect(bedroom.pairing.asking).not.toBeNull()
  bedroom.allow()
  await soon(async () => expect(await call('claude', 'get_tv_status')).toMatchObject({ connected: true }))
})

test('A viewer who has said no is asked again by connect_tv alone', async () => {
  const { home, call } = await start({ kind: 'frame-2022', person: 'denies' })
  const prompts = () => home.tvs[1]!.diary.events.filter(({ what }) => what === 'prompt').length
  await expect(call('claude', 'connect_tv', { tv_name: 'Bedroom' })).rejects.toThrow('nobody has accepted')
  const asked = prompts()
  expect(await call('claude', 'get_tv_status')).toMatchObject({ connected: false, state: 'disconnected' })
  await expect(call('claude', 'list_tv_art')).rejects.toThrow('No TV is connected')
  expect(prompts()).toBe(asked)
})

test('Each AI app works on the TV that it has chosen', async () => {
  const usual: TvOptions = { kind: 'frame-2022', person: 'allows', pieces: 2 }
  const { home, call } = await start(usual, usual)
  await call('claude', 'connect_tv', { tv_name: 'Bedroom' })
  await call('cursor', 'connect_tv', { tv_name: 'Hallway' })
  await Promise.all(['claude', 'cursor'].map((app) => call(app, 'show_tv_art', { content_id: 'MY_F0002' })))
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0001', 'MY_F0002', 'MY_F0002'])
})

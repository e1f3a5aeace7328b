import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { SavedTv } from '../../../shared/bridge/settings'
import type { JsonObject } from '../../../shared/jsonObject'
import { startHome } from '../../../simulators/home'
import type { TvOptions } from '../../../simulators/tv/simulatedTv'
import { createTestHostWithTvs, type TestWindowOptions } from '../../bridge/testHostWindow'
import { eventually } from '../../../script/eventually'
import { AssistantTv } from '../assistantTv'
import { Chat } from '../chat'
import { connectTvAndReport } from './connectTvAndReport'
import type { Invoke, ToolContext } from './toolContext'
import { tvTools } from './tvTools'

afterEach(() => void vi.useRealTimers())

const usual: TvOptions = { kind: 'frame-2022', person: 'allows', pieces: 3 }

/** Starts simulated TVs, a window that is connected to the first one, and the tools of AI apps. */
async function start(others: TvOptions[], options?: TestWindowOptions) {
  const home = await startHome({ tvs: [usual, ...others] })
  const { host, ask, askAsAssistant, close } = createTestHostWithTvs(home.lan, options)
  onTestFinished(() => {
    close()
    home.stop()
  })
  const saved = home.tvs.map(({ ip, name, id }) => ({ ip, name, deviceKey: id }) as SavedTv)
  await host.settings.updateTvPreferences({ selectedTVs: saved })
  await ask('tvConnection.connect', saved[0])
  const tools = tvTools({
    invoke: askAsAssistant as unknown as Invoke,
    askWindow: async (op: string, args?: JsonObject) =>
      op === 'listTvs'
        ? { tvs: saved.map(({ name, deviceKey }) => ({ name, tvKey: deviceKey })) }
        : saved.find(({ name }) => name === args?.name),
    tv: new AssistantTv(host),
    tvConnections: host.tvConnections,
    settings: host.settings,
    artChoices: host.artChoices,
  } as Partial<ToolContext> as ToolContext)
  const openChat =
    (chat = new Chat()) =>
    (tool: string, args = {}) =>
      tools[tool]!(args, chat) as Promise<JsonObject>
  return { home, saved, openChat, ask }
}

test('two chats and the window each work with their own TV', async () => {
  const { home, saved, openChat, ask } = await start([usual, usual])
  const [one, other] = [openChat(), openChat()]
  const names = async (call: typeof one) => {
    const { tvs } = await call('list_tvs')
    const marked = (tvs as { name: string; connected: boolean }[]).filter(({ connected }) => connected)
    return [(await call('get_tv_status')).tv_name, ...marked.map(({ name }) => name)]
  }
  expect(await names(one)).toEqual(['Living Room', 'Living Room'])

  await Promise.all([one('connect_tv', { tv_name: 'Bedroom' }), other('connect_tv', { name: 'Hallway' })])
  await Promise.all([
    one('show_tv_art', { content_id: 'MY_F0002' }),
    other('show_tv_art', { content_id: 'MY_F0003' }),
  ])
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0001', 'MY_F0002', 'MY_F0003'])
  expect([await names(one), await names(other)]).toEqual([
    ['Bedroom', 'Bedroom'],
    ['Hallway', 'Hallway'],
  ])
  expect(await ask('tvConnection.getStatus')).toMatchObject({ state: 'authorized', tvName: 'Living Room' })

  // The window uses the first chat's TV too, so the TV must stay connected when the chat disconnects.
  await ask('tvConnection.connect', saved[1])
  expect(await one('disconnect_tv')).toEqual({ disconnected: true, tv_name: 'Bedroom' })
  expect(await one('disconnect_tv')).toEqual({ disconnected: true, note: 'No TV was connected.' })
  expect(await one('get_tv_status')).toMatchObject({ connected: false, state: 'disconnected' })
  await expect(one('list_tv_art')).rejects.toThrow('No TV is connected')
  expect(await ask('tvConnection.getStatus')).toMatchObject({ state: 'authorized', tvName: 'Bedroom' })
  expect(await names(openChat())).toEqual(['Bedroom', 'Bedroom'])
  expect(await names(other)).toEqual(['Hallway', 'Hallway'])
  expect(home.tvs.map(({ channels }) => channels.clients.size)).toEqual([1, 1, 1])
})

test('an assistant learns which TVs hang upright, because wide pictures lose most of their width there', async () => {
  const { openChat } = await start([{ ...usual, hangs: 'portrait' }])
  const call = openChat()
  await call('connect_tv', { tv_name: 'Bedroom' })
  await eventually(async () =>
    expect(await call('get_tv_status')).toMatchObject({ tv_name: 'Bedroom', orientation: 'portrait' }),
  )
  expect(await call('list_tvs')).toMatchObject({
    tvs: [{ orientation: 'landscape' }, { orientation: 'portrait' }],
  })
})

test('a chat keeps its TV while the user looks at another one, until the assistant asks which TV is connected', async () => {
  const { home, saved, openChat, ask } = await start([usual])
  const chat = new Chat()
  const call = openChat(chat)
  await call('show_tv_art', { content_id: 'MY_F0002' })
  await ask('tvConnection.connect', saved[1])
  await call('show_tv_art', { content_id: 'MY_F0003' })
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0003', 'MY_F0001'])
  const afterRestart = openChat(new Chat({ ...chat.memory }))
  await afterRestart('show_tv_art', { content_id: 'MY_F0001' })
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0001', 'MY_F0001'])
  expect(await afterRestart('get_tv_status')).toMatchObject({ tv_name: 'Bedroom' })
  await call('show_tv_art', { content_id: 'MY_F0003' })

  expect(await call('get_tv_status')).toMatchObject({ tv_name: 'Bedroom' })
  await call('show_tv_art', { content_id: 'MY_F0002' })
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0003', 'MY_F0002'])
})

test('a TV chosen in a conversation isn’t the TV of the next day’s conversation, unless that one just goes on', async () => {
  const { openChat } = await start([usual])
  const chat = new Chat()
  const tvNextDay = async (...tools: string[]) => {
    await openChat(chat)('connect_tv', { tv_name: 'Bedroom' })
    vi.setSystemTime(Date.now() + 24 * 60 * 60_000)
    // Orvella was restarted in the meantime.
    const call = openChat(new Chat({ ...chat.memory }))
    for (const tool of tools) await call(tool)
    return (await call('get_tv_status')).tv_name
  }
  vi.useFakeTimers({ toFake: ['Date'] })
  expect(await tvNextDay()).toBe('Living Room')
  expect(await tvNextDay('list_tv_art')).toBe('Bedroom')
})

test('after the user has removed a chat’s TV, no call of the chat goes to the window’s TV by itself', async () => {
  const { home, saved, openChat, ask } = await start([usual])
  const call = openChat()
  await call('show_tv_art', { content_id: 'MY_F0002' })
  await ask('tvConnection.connect', saved[1])
  await ask('settings.updateTvPreferences', { selectedTVs: [saved[1]!] })
  for (const contentId of ['MY_F0002', 'MY_F0003']) {
    await expect(call('show_tv_art', { content_id: contentId })).rejects.toThrow('No TV is connected')
  }
  expect(home.tvs[1]!.gallery.current).toBe('MY_F0001')

  expect(await call('get_tv_status')).toMatchObject({ tv_name: 'Bedroom' })
})

test('calls that an AI app sends at once go to the TVs that were connected before each of them', async () => {
  const { home, openChat } = await start([usual, usual])
  const call = openChat()
  await Promise.all([
    call('connect_tv', { tv_name: 'Bedroom' }),
    call('show_tv_art', { content_id: 'MY_F0002' }),
    call('connect_tv', { tv_name: 'Hallway' }),
    call('show_tv_art', { content_id: 'MY_F0003' }),
  ])
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0001', 'MY_F0002', 'MY_F0003'])

  const [misspelt, next] = await Promise.allSettled([
    call('connect_tv', { tv_name: 'Hallwai' }),
    call('show_tv_art', { content_id: 'MY_F0001' }),
  ])
  expect([misspelt.status, next.status]).toEqual(['rejected', 'rejected'])
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0001', 'MY_F0002', 'MY_F0003'])
})

test.each([['frame-2022'], ['frame-2024']] as const)(
  'while a %s asks for permission, other tools fail at once, and the TV asks only once',
  async (kind) => {
    const { home, openChat } = await start([{ kind }])
    const bedroom = home.tvs[1]!
    const [call, other] = [openChat(), openChat()]
    const connecting = call('connect_tv', { tv_name: 'Bedroom' })
    await eventually(async () =>
      expect(await call('get_tv_status')).toMatchObject({
        connected: false,
        state: 'awaiting_authorization',
      }),
    )
    await expect(call('list_tv_art')).rejects.toThrow('No TV is connected')
    expect(await other('get_tv_status')).toMatchObject({ connected: true, tv_name: 'Living Room' })
    const again = other('connect_tv', { tv_name: 'Bedroom' })
    bedroom.allowCurrentOrNextClient()
    expect(await connecting).toEqual({ connected: true, tv_name: 'Bedroom' })
    expect(await again).toEqual({ connected: true, tv_name: 'Bedroom' })
    expect(await call('get_tv_status')).toMatchObject({ connected: true, tv_name: 'Bedroom' })
    expect(bedroom.eventLog.events.filter(({ what }) => what === 'prompt')).toHaveLength(1)
  },
)

test('connect_tv waits 20 seconds for permission, then says that the TV is asking', async () => {
  vi.useFakeTimers()
  const reach = (_tv: unknown, _reason: unknown, { onQuestion = () => {} }) => {
    onQuestion()
    return new Promise<void>(() => {})
  }
  const context = { tv: { isConnectedAndAnswering: async () => false }, tvConnections: { reach } }
  const answer = connectTvAndReport(context as unknown as ToolContext, { ip: '', name: 'Bedroom' })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(await answer).toMatchObject({ connected: false, waiting_for_permission: true, tv_name: 'Bedroom' })
})

test('a piece in several categories is listed only once', async () => {
  const piece = (category_id: string) => ({ content_id: 'MY_F0001', category_id })
  const invoke = async () => [piece('MY-C0004'), piece('MY-C0002'), { content_id: 'SAM-F0001' }]
  const context = { invoke, tv: { connectTvOfChat: async () => ({ ip: '' }) } }
  const { list_tv_art: list } = tvTools(context as unknown as ToolContext)
  expect(await list!({}, new Chat())).toMatchObject({ total: 1, artworks: [{ content_id: 'MY_F0001' }] })
})

test('list_tv_art lists the newest piece first, also if it has got the id of a deleted one', async () => {
  const art = [
    { content_id: 'MY_F0002', image_date: '2026:03:01 10:00:00' },
    { content_id: 'MY_F0003', image_date: '2026:03:02 10:00:00' },
    { content_id: 'MY_F0001', image_date: '2026:03:09 10:00:00' },
    { content_id: 'MY_F0009' },
    { content_id: 'MY_F0010' },
  ]
  const context = { invoke: async () => art, tv: { connectTvOfChat: async () => ({ ip: '' }) } }
  const { artworks } = (await tvTools(context as unknown as ToolContext).list_tv_art!({}, new Chat())) as {
    artworks: { content_id: string }[]
  }
  expect(artworks.map(({ content_id }) => content_id)).toEqual([
    'MY_F0001',
    'MY_F0003',
    'MY_F0002',
    'MY_F0010',
    'MY_F0009',
  ])
})

test('replaced art can be shown again, also if it has got the id of a piece that the chat knew', async () => {
  const { home, openChat } = await start([])
  const { art, gallery } = home.tvs[0]!
  const call = openChat()
  await call('list_tv_art')
  // The person replaces the piece on the screen with another one, which gets the same id.
  gallery.find('MY_F0001')!.imageDate = '2026:03:09 10:00:00'
  art.broadcast('image_added', { content_id: 'MY_F0001' })
  expect(await call('show_tv_art', { content_id: 'MY_F0002' })).toMatchObject({
    replaced_art: { content_id: 'MY_F0001' },
  })
  await call('show_tv_art', { content_id: 'MY_F0001' })
  expect(gallery.current).toBe('MY_F0001')
})

test('art that the user chooses while a slow TV is asked for an AI app stays', async () => {
  const { home, saved, openChat, ask } = await start([])
  const tv = home.tvs[0]!
  tv.behaviour.answers = { get_current_artwork: { delayMs: 500 } }
  const asked = () => tv.receivedRequests('get_current_artwork').length
  const before = asked()
  const answer = openChat()('show_tv_art', { content_id: 'MY_F0002' })
  await eventually(() => expect(asked()).toBeGreaterThan(before))
  await ask('tvArt.selectImage', saved[0], 'MY_F0003')
  expect(await answer).toMatchObject({ shown: null })
  expect(tv.gallery.current).toBe('MY_F0003')
})

test('tools don’t wait for permission on a TV that has forgotten Orvella', async () => {
  const { home, openChat } = await start([{ kind: 'frame-2022' }], { limits: { answer: 300 } })
  const call = openChat()
  const bedroom = home.tvs[1]!
  bedroom.allowCurrentOrNextClient()
  expect(await call('connect_tv', { tv_name: 'Bedroom' })).toMatchObject({ connected: true })
  bedroom.forgetClients()
  bedroom.closeChannels(1000)
  await eventually(async () =>
    expect(await call('get_tv_status')).toMatchObject({ connected: false, state: 'awaiting_authorization' }),
  )
  await expect(call('list_tv_art')).rejects.toThrow('No TV is connected')
  expect(bedroom.pairing.promptingClient).not.toBeNull()
  bedroom.allowCurrentOrNextClient()
  await eventually(async () => expect(await call('get_tv_status')).toMatchObject({ connected: true }))
})

test('after a refusal, only connect_tv makes the TV ask for permission again', async () => {
  const { home, openChat } = await start([{ kind: 'frame-2022', person: 'denies' }])
  const call = openChat()
  const bedroom = home.tvs[1]!
  const prompts = () => bedroom.eventLog.events.filter(({ what }) => what === 'prompt').length
  await expect(call('connect_tv', { tv_name: 'Bedroom' })).rejects.toThrow('nobody has accepted')
  const asked = prompts()
  expect(await call('get_tv_status')).toMatchObject({ connected: false, state: 'disconnected' })
  await expect(call('list_tv_art')).rejects.toThrow('No TV is connected')
  expect(prompts()).toBe(asked)
  bedroom.behaviour.person = 'allows'
  expect(await call('connect_tv', { tv_name: 'Bedroom' })).toMatchObject({ connected: true })
})

test('asking what TVs show wakes none, and the answer names the chat’s TV, so that the next picture goes there', async () => {
  const { home, openChat } = await start([usual], { poolLimits: { silence: 200 } })
  const bedroom = home.tvs[1]!
  const call = openChat()
  await call('connect_tv', { tv_name: 'Bedroom' })
  bedroom.setPower('standby')
  await eventually(async () =>
    expect(await call('get_tv_status')).toMatchObject({
      connected: false,
      tv_name: 'Bedroom',
      note: expect.stringContaining('tv_name "Bedroom"'),
    }),
  )
  // The TV in the living room shows a film.
  home.tvs[0]!.art.setArtMode(false)
  expect(await call('list_tvs')).toMatchObject({
    tvs: [
      { art_mode: 'off', current_art: { content_id: 'MY_F0001' } },
      { art_mode: null, current_art: null },
    ],
  })
  expect(bedroom.eventLog.events.filter(({ what }) => what === 'wake')).toEqual([])
})

test('a TV without power fails instead of looking connected, and a busy one stays connected', async () => {
  const { home, openChat } = await start([], {
    limits: { answer: 100, probe: 100 },
    poolLimits: { silence: 200 },
  })
  const call = openChat()
  const [livingRoom] = home.tvs
  livingRoom!.planAnswer('get_current_artwork', { silent: true })
  expect(await call('connect_tv', { tv_name: 'Living Room' })).toMatchObject({ already_connected: true })
  expect(livingRoom!.eventLog.events.filter(({ what }) => what === 'connection')).toHaveLength(1)
  livingRoom!.setPower('off')
  await expect(call('set_slideshow', { minutes: 15 })).rejects.toThrow()
  expect(await call('get_tv_status')).toMatchObject({ connected: false })
  await expect(call('connect_tv', { tv_name: 'Living Room' })).rejects.toThrow("Couldn't reach Living Room")
  await expect(call('list_tv_art')).rejects.toThrow('No TV is connected')
})

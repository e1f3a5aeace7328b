import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { Client } from '@modelcontextprotocol/client'
import { StdioClientTransport } from '@modelcontextprotocol/client/stdio'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { AssistantStatus } from '../shared/bridge/assistant'
import { sampleCollections } from '../simulators/account/sampleCollections'
import { eventually } from './eventually'
import { guest, openOrvella } from './openOrvella'
import { addTvsAndSignIn } from './userSteps'

type Fields = Record<string, unknown>

let orvella: Awaited<ReturnType<typeof openOrvella>>
let app: Client
beforeAll(async () => {
  orvella = await openOrvella({
    tvs: [
      { name: 'Living Room', person: 'allows' },
      { name: 'Bedroom', person: 'allows', kind: 'frame-2019', device: { modelName: 'QE55LS03R' } },
      { name: 'Hallway', kind: 'frame-2022' },
    ],
  })
  await addTvsAndSignIn(orvella)
  app = await connectApp('claude-ai')
})
afterAll(async () => {
  await app.close()
  await orvella.end()
})

const askHost = (name: string, ...args: unknown[]) =>
  orvella.host.handlers.call(name, { page: null, fromAssistant: false }, args)
const status = () => askHost('assistant.getStatus') as Promise<AssistantStatus>

/** Connects like an AI app: runs the command that the settings show, with only two environment variables. */
async function connectApp(name: string): Promise<Client> {
  const { command, args } = (await status()).launch
  const { HOME = '', PATH = '' } = process.env
  const client = new Client({ name, version: '1' })
  await client.connect(new StdioClientTransport({ command, args, env: { HOME, PATH }, stderr: 'ignore' }))
  return client
}

/** Calls a tool and returns its result. If the tool reports an error, returns the error's text as `refused`. */
async function callTool(name: string, args: Fields = {}, chat = app): Promise<Fields> {
  const result = await chat.callTool({ name, arguments: args })
  const [first] = result.content as { text: string }[]
  return result.isError ? { refused: first!.text } : (result.structuredContent as Fields)
}

it('tools work only after the user has allowed AI agents, and then without a restart', async () => {
  expect((await app.listTools()).tools).toHaveLength(22)
  expect(await callTool('list_tvs')).toEqual({ refused: expect.stringContaining('"Allow AI Agents"') })
  await askHost('assistant.setEnabled', true)
  await eventually(async () => expect((await status()).connections).toEqual(['claude-ai']))
  expect(await callTool('list_tvs')).toEqual({
    tvs: [
      expect.objectContaining({ name: 'Living Room', primary: true }),
      expect.objectContaining({ name: 'Bedroom', primary: false }),
      expect.objectContaining({ name: 'Hallway', primary: false }),
    ],
  })
  expect(await callTool('toString')).toEqual({ refused: 'Unknown tool toString' })
})

it('in a narrow window, the settings show the buttons for all AI apps', async () => {
  const { page } = orvella
  await page.setViewportSize({ width: 640, height: 650 })
  await page.getByLabel('Settings', { exact: true }).click()
  const { x, width } = (await page.getByRole('button', { name: 'Other', exact: true }).boundingBox())!
  expect(x + width).toBeLessThan(640)
  await page.setViewportSize({ width: 1280, height: 720 })
  await page.getByLabel('Go to home').click()
})

it('the adapter answers all valid lines, quick requests first, and an app counts as connected only after its handshake', async () => {
  const { command, args } = (await status()).launch
  const adapter = spawn(command, args, { stdio: ['pipe', 'pipe', 'ignore'] })
  const answers: { id: unknown; error?: { code: number } }[] = []
  createInterface({ input: adapter.stdout }).on('line', (line) => answers.push(JSON.parse(line)))
  const request = (id: number, method: string, params = {}) =>
    JSON.stringify({ jsonrpc: '2.0', id, method, params })
  const slow = { name: 'search_art', arguments: { query: 'sea' } }
  const lines = [
    request(0, 'server/discover'),
    ...['', '{broken', 'null', `[${request(9, 'ping')}]`, '{"method":"notifications/initialized"}'],
    ...[request(1, 'tools/call', slow), request(2, 'tools/call', slow), ` ${request(3, 'ping')}\r`],
  ]
  adapter.stdin.write(`${lines.join('\n')}\n`)
  await eventually(() => expect(answers).toHaveLength(5))
  const [first, second, ...others] = answers
  expect([first, second]).toMatchObject([
    { id: null, error: { code: -32700 } },
    { id: 0, error: { code: -32601 } },
  ])
  expect(others[0]).toMatchObject({ id: 3, result: {} })
  expect((await status()).connections).toEqual(['claude-ai'])
  adapter.stdin.end()
  expect(await once(adapter, 'exit')).toEqual([0, null])
})

it('art goes to the TV that the assistant chose, whichever TV the window shows', async () => {
  const [livingRoom, bedroom] = orvella.home.tvs
  const before = livingRoom!.gallery.pieces.length
  const there = bedroom!.gallery.pieces.length
  expect(await callTool('connect_tv', { tv_name: 'bedroom' })).toMatchObject({ connected: true })
  const { results } = await callTool('search_art', { query: 'sea' })
  const [, second] = results as Record<'image_url' | 'thumbnail_url' | 'title' | 'artist', string>[]

  // The user opens another TV in the window. The picture must still go to the TV that the assistant chose.
  await askHost('tvConnection.connect', (await orvella.host.settings.getSettings()).tv.selectedTVs[0])
  const shownBefore = bedroom!.gallery.current
  const sent = await callTool('send_art_to_tv', { image_url: second!.image_url })
  expect(sent).toMatchObject({ already_on_tv: false, shown: true, title: second!.title })
  expect(bedroom!.gallery.current).toBe(sent.content_id)
  // With the ids of the replaced pieces, the assistant can undo what it has done.
  expect(sent).toMatchObject({ replaced_art: { content_id: shownBefore } })
  expect(await callTool('show_tv_art', { content_id: shownBefore })).toMatchObject({
    replaced_art: { content_id: sent.content_id, title: second!.title },
  })
  // The TV gets the large picture, also if the assistant passes the address of the thumbnail.
  for (const image_url of [second!.image_url, second!.thumbnail_url]) {
    expect(await callTool('send_art_to_tv', { image_url })).toMatchObject({
      already_on_tv: true,
      content_id: sent.content_id,
    })
  }
  expect([livingRoom!.gallery.pieces.length, bedroom!.gallery.pieces.length]).toEqual([before, there + 1])
  expect(await callTool('get_tv_status')).toMatchObject({
    tv_name: 'Bedroom',
    current_art: { content_id: sent.content_id, title: second!.title, artist: second!.artist },
  })
})

it('an assistant learns that a TV is waiting for "Allow", and the window keeps its own TV', async () => {
  const hallway = orvella.home.tvs[2]!
  const connecting = callTool('connect_tv', { tv_name: 'Hallway' })
  await eventually(async () =>
    expect(await callTool('get_tv_status')).toMatchObject({
      connected: false,
      state: 'awaiting_authorization',
    }),
  )
  expect(await askHost('tvConnection.getStatus')).toMatchObject({
    state: 'authorized',
    tvName: 'Living Room',
  })
  hallway.allowCurrentOrNextClient()
  expect(await connecting).toEqual({ connected: true, tv_name: 'Hallway' })
  expect(await callTool('get_tv_status')).toMatchObject({ connected: true, tv_name: 'Hallway' })
})

it('each tool that works with a TV names it, because another conversation may have connected another one', async () => {
  await callTool('connect_tv', { tv_name: 'Bedroom' })
  const { results } = await callTool('search_art', { query: 'lake', limit: 1 })
  const [{ image_url }] = results as [Fields]
  const { collection_id } = await callTool('create_collection', { name: 'Lakes' })
  await callTool('add_art_to_collection', { collection_id, image_url })
  const sent = await callTool('send_art_to_tv', { image_url })
  const answers = [
    sent,
    await callTool('list_tv_art'),
    await callTool('show_tv_art', { content_id: sent.content_id }),
    await callTool('set_slideshow', { minutes: 15 }),
    await callTool('set_slideshow', { minutes: 0 }),
    await callTool('sync_collection_to_tv', { collection_id }),
  ]
  expect(answers.map(({ tv_name }) => tv_name)).toEqual(answers.map(() => 'Bedroom'))
  await callTool('delete_collection', { collection_id, confirm_name: 'Lakes' })
})

it('two chats of one AI app send at the same time, each to its own TV, and the window keeps a third one', async () => {
  const { tvs } = orvella.home
  const other = await connectApp('claude-ai')
  await callTool('connect_tv', { tv_name: 'Hallway' }, other)
  await callTool('connect_tv', { tv_name: 'Bedroom' })
  const { results } = await callTool('search_art', { query: 'hills', limit: 2 })
  const [one, two] = results as [Fields, Fields]
  const before = tvs.map(({ gallery }) => gallery.pieces.length)
  const shown = tvs[0]!.gallery.current
  const [toBedroom, toHallway] = await Promise.all([
    callTool('send_art_to_tv', { image_url: one.image_url }),
    callTool('send_art_to_tv', { image_url: two.image_url }, other),
  ])
  expect([toBedroom.title, toHallway.title]).toEqual([one.title, two.title])
  expect(tvs.map(({ gallery }) => gallery.pieces.length - before.shift()!)).toEqual([0, 1, 1])
  expect(tvs.map(({ gallery }) => gallery.current)).toEqual([
    shown,
    toBedroom.content_id,
    toHallway.content_id,
  ])
  expect(await askHost('tvConnection.getStatus')).toMatchObject({ tvName: 'Living Room' })
  await other.close()
})

it('a picture that an assistant is sending replaces nothing that was chosen for the TV meanwhile', async () => {
  await callTool('connect_tv', { tv_name: 'Bedroom' })
  const tv = orvella.home.tvs[1]!
  const [, bedroom] = (await orvella.host.settings.getSettings()).tv.selectedTVs
  const photo = join(orvella.folder, 'slow.png')
  await sharp({ create: { width: 900, height: 600, channels: 3, background: '#724' } }).toFile(photo)
  const sends = () => tv.receivedRequests('send_image').length
  const before = sends()
  tv.behaviour.confirmAfterMs = 1000
  const sending = callTool('send_art_to_tv', { image_path: photo })
  await eventually(() => expect(sends()).toBe(before + 1))
  await askHost('tvArt.selectImage', bedroom, 'MY_F0002')
  expect(await sending).toMatchObject({ shown: false, note: expect.stringContaining('show_tv_art') })
  expect(tv.gallery.current).toBe('MY_F0002')
  tv.behaviour.confirmAfterMs = 0
})

it('sending a photo from an assistant does not delete its file, and leaves no temporary files', async () => {
  const photo = join(orvella.folder, 'photo.png')
  await sharp({ create: { width: 900, height: 600, channels: 3, background: '#247' } }).toFile(photo)
  const temp = orvella.desktop.paths.temp
  const before = readdirSync(temp, { recursive: true }).length
  expect(await callTool('send_art_to_tv', { image_path: photo, title: 'Blue' })).toMatchObject({
    title: 'Blue',
  })
  const image_data = (await sharp(photo).negate().png().toBuffer()).toString('base64')
  expect(await callTool('send_art_to_tv', { image_data, title: 'Amber' })).toMatchObject({ shown: true })
  expect(await callTool('list_tv_art', { limit: 2 })).toMatchObject({
    artworks: [{ title: 'Amber' }, { title: 'Blue' }],
  })
  expect(statSync(photo).size).toBeGreaterThan(0)
  const files = readdirSync(temp, { recursive: true }).filter((name) => name !== 'orvella-agent-images')
  expect(files).toHaveLength(before)
})

it('an assistant can create, fill, rename and delete a collection, adds nothing twice, and has to confirm what it removes', async () => {
  const { collection_id } = await callTool('create_collection', { name: 'Calm', color: 'teal' })
  const { results } = await callTool('search_art', { query: 'hills', limit: 2 })
  for (const { image_url } of results as { image_url: string }[]) {
    expect(await callTool('add_art_to_collection', { collection_id, image_url })).toMatchObject({
      added: true,
    })
  }
  const image_path = join(orvella.folder, 'photo.png')
  expect(await callTool('add_art_to_collection', { collection_id, image_path, title: 'Blue' })).toMatchObject(
    {
      kept_on_this_computer: true,
    },
  )
  expect(await callTool('add_art_to_collection', { collection_id, image_path })).toMatchObject({
    already_in_collection: true,
  })
  expect(await callTool('update_collection', { collection_id, name: 'Calmer' })).toMatchObject({
    updated: true,
  })
  const listed = async () => ((await callTool('list_my_collections')).collections as Fields[])[0]
  expect(await listed()).toMatchObject({ name: 'Calmer', color: 'teal', artworks: 3 })

  const { artworks } = await callTool('get_my_collection_art', { collection_id })
  for (const { image_url } of artworks as { image_url: string }[]) {
    expect(await callTool('add_art_to_collection', { collection_id, image_url })).toMatchObject({
      added: false,
    })
  }
  const artwork_ids = (artworks as { artwork_id: string }[]).slice(0, 2).map(({ artwork_id }) => artwork_id)
  const remove = (more: Fields = {}) =>
    callTool('remove_art_from_collection', { collection_id, artwork_ids, ...more })
  expect(await remove({ confirm: true })).toEqual({ refused: expect.stringContaining('Nothing was removed') })
  expect(await remove()).toMatchObject({ removed: 0, needs_confirmation: true })
  expect(await listed()).toMatchObject({ artworks: 3 })
  expect(await remove({ confirm: true })).toEqual({ removed: 2, collection: 'Calmer' })

  const remaining = { collection_id, confirm_name: 'Wilder' }
  expect(await callTool('delete_collection', remaining)).toEqual({
    refused: `confirm_name doesn't match. This collection is "Calmer"; nothing was deleted.`,
  })
  expect(await listed()).toMatchObject({ artworks: 1 })
  expect(await callTool('delete_collection', { collection_id, confirm_name: 'calmer ' })).toMatchObject({
    deleted: true,
  })
  expect(await callTool('list_my_collections')).toMatchObject({ signed_in: true, collections: [] })
})

it('failures of files, servers and TVs reach the assistant as readable texts, and the next call works', async () => {
  const { account, home, folder } = orvella
  writeFileSync(join(folder, 'sea.png'), 'Not a picture')
  const endless = createServer((_request, response) => {
    const more = () => void (response.destroyed || response.write(Buffer.alloc(1024 * 1024), more))
    more()
  }).listen(0, '127.0.0.1')
  await once(endless, 'listening')
  const image_url = `http://127.0.0.1:${(endless.address() as AddressInfo).port}/sea.jpg`

  expect(await callTool('send_art_to_tv', { image_path: join(folder, 'sea.png') })).toEqual({
    refused: "sea.png isn't an image Orvella can use (JPEG, PNG, WebP, HEIC, AVIF or TIFF).",
  })
  const { collection_id } = await callTool('create_collection', { name: 'Evenings' })
  for (const [tool, args] of [['send_art_to_tv'], ['add_art_to_collection', { collection_id }]] as const) {
    expect(await callTool(tool, { ...args, image_url: account.origin })).toEqual({
      refused: expect.stringContaining('not to a web page'),
    })
  }
  expect(await callTool('add_art_to_collection', { collection_id, image_url })).toEqual({
    refused: expect.stringContaining('over 30 MB'),
  })
  endless.closeAllConnections()
  endless.close()

  account.fault('GET /api/met/search', { breaks: true })
  expect(await callTool('search_art', { query: 'sea', source: 'met' })).toEqual({
    refused: "Orvella couldn't do that: Orvella's server can't be reached. Try again in a moment.",
  })
  home.tvs[0]!.setPower('off')
  expect(await callTool('connect_tv')).toEqual({
    refused: expect.stringContaining("Couldn't reach Living Room"),
  })
  // In earlier tests, the assistant used another TV. It must not use that TV now, because connecting to Living Room has
  // just failed.
  expect(await callTool('list_tv_art')).toEqual({ refused: expect.stringContaining('No TV is connected') })
  home.tvs[0]!.setPower('on')
  expect(await callTool('connect_tv', { tv_name: 'Bedroom' })).toMatchObject({ connected: true })
  const { answers } = home.tvs[1]!.behaviour
  answers.get_content_list = { error: 7 }
  expect(await callTool('list_tv_art')).toEqual({
    refused: expect.stringContaining("Orvella couldn't do that"),
  })
  delete answers.get_content_list
  expect(await callTool('list_tv_art')).toMatchObject({ artworks: expect.any(Array) })
})

it('a collection is synced to the TV that the assistant chose, and an empty one is refused', async () => {
  const [{ collection_id }] = (await callTool('list_my_collections')).collections as [Fields]
  expect(await callTool('sync_collection_to_tv', { collection_id })).toEqual({
    refused: 'Evenings has no artworks to send.',
  })
  const { results } = await callTool('search_art', { query: 'woods', limit: 1 })
  const [{ image_url }] = results as [{ image_url: string }]
  await callTool('add_art_to_collection', { collection_id, image_url })
  const image_path = join(orvella.folder, 'own.png')
  await sharp({ create: { width: 900, height: 600, channels: 3, background: '#472' } }).toFile(image_path)
  await callTool('add_art_to_collection', { collection_id, image_path })
  const bedroom = orvella.home.tvs[1]!.gallery
  const before = bedroom.pieces.length
  expect(await callTool('sync_collection_to_tv', { collection_id })).toMatchObject({
    started: true,
    artworks: 2,
  })
  await eventually(() => expect(bedroom.pieces).toHaveLength(before + 2))
})

it('an assistant can list automations with their times in words, run them and turn them off', async () => {
  expect(await callTool('list_automations')).toMatchObject({ automations: [] })
  const { id: automation_id } = (await askHost('scheduler.create', {
    name: 'Dim',
    runType: 'recurring',
    cronExpression: '0 21 * * *',
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    targetType: 'primary-tv',
    storageScope: 'local',
    enabled: true,
    action: { type: 'set-brightness', params: { value: 2 } },
  })) as { id: string }
  const listed = async () => ((await callTool('list_automations')).automations as Fields[])[0]
  expect(await listed()).toMatchObject({
    automation_id,
    name: 'Dim',
    enabled: true,
    when: expect.stringMatching(/^Every day at 9:00 PM/),
  })
  expect(await callTool('run_automation', { automation_id })).toMatchObject({ ran: automation_id })
  expect(orvella.home.tvs[0]!.art.settings.brightness).toBe('2')
  const off = { automation_id, enabled: false }
  expect(await callTool('set_automation_enabled', { ...off, enabled: 'false' })).toEqual({
    ...off,
    name: 'Dim',
  })
  expect(await listed()).toMatchObject({ enabled: false })
})

it('an assistant can list collections right after the window was closed', async () => {
  orvella.desktop.windows()[0]!.hide()
  for (let times = 0; times < 5; times++) {
    expect(await callTool('list_my_collections')).toMatchObject({ collections: [{ name: 'Evenings' }] })
  }
})

it('after a restart, a chat keeps its TV and knows its art, and an AI app that was started before Orvella can use it', async () => {
  const { account, home } = orvella
  const chat = await connectApp('claude-ai')
  await callTool('connect_tv', { tv_name: 'Hallway' }, chat)
  const [kept, replaced] = (await callTool('list_tv_art', {}, chat)).artworks as Fields[]
  await orvella.restart(async () => {
    // Changes the date of this piece, as if a phone had deleted the piece and the TV had given its id to a new picture.
    home.tvs[2]!.gallery.find(replaced!.content_id)!.imageDate = '2026:01:02 03:04:05'
    account.person(guest.email).collections.push(sampleCollections(account.origin)[0]!)
    await app.close()
    app = await connectApp('cursor')
    expect((await app.listTools()).tools).toHaveLength(22)
    const { resources } = await app.listResources()
    expect((await app.readResource({ uri: resources[0]!.uri })).contents[0]).toMatchObject({
      text: expect.stringContaining('<main>'),
    })
    expect(await callTool('list_tvs')).toEqual({ refused: expect.stringContaining("Orvella isn't running.") })
  })
  const { content_id: shown } = kept!
  expect(await callTool('show_tv_art', { content_id: shown }, chat)).toMatchObject({ shown })
  expect(await callTool('show_tv_art', { content_id: replaced!.content_id }, chat)).toEqual({
    refused: expect.stringContaining("isn't on the TV any more"),
  })
  // The second picture of the collection "On Our Walls" has a mat. The TV must get the picture with this mat.
  const collections = (await callTool('list_my_collections', {}, chat)).collections as Fields[]
  const { collection_id } = collections.find(({ name }) => name === 'On Our Walls')!
  const { artworks } = await callTool('get_my_collection_art', { collection_id }, chat)
  const [, framed] = artworks as Fields[]
  const before = home.tvs.map(({ gallery }) => gallery.pieces.length)
  const { content_id } = await callTool('send_art_to_tv', { image_url: framed!.image_url }, chat)
  expect(home.tvs.map(({ gallery }) => gallery.pieces.length - before.shift()!)).toEqual([0, 0, 1])
  const { gallery, pictures } = home.tvs[2]!
  const sent = await pictures.originalFile(gallery.find(String(content_id))!)
  const corner = { left: 60, top: 60, width: 1, height: 1 }
  expect(Math.min(...(await sharp(sent).extract(corner).raw().toBuffer()))).toBeGreaterThan(200)
  // The window marks pictures that `tvTracking.getStatuses` reports as sent. This picture must be reported as sent to
  // exactly one TV.
  const ids = { collectionId: collection_id, artworkId: framed!.artwork_id }
  const artwork = await orvella.host.mainWindowRequests.ask('getArtwork', ids)
  expect(await askHost('tvTracking.getStatuses', [artwork])).toMatchObject([{ tvs: { length: 1 } }])
  await chat.close()

  await eventually(async () => expect((await status()).connections).toEqual(['cursor']))
  expect(await callTool('list_tvs')).toMatchObject({ tvs: { length: 3 } })
})

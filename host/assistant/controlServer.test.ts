import { existsSync, mkdirSync, readFileSync, rmSync, statSync, utimesSync } from 'node:fs'
import { connect, type Socket } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AssistantActivity } from '../../shared/bridge/assistant'
import { testFolder, testSocketAddress } from '../storage/testFolder'
import { eventually } from '../../script/eventually'
import { AssistantControlServer, type ToolHandlers } from './controlServer'
import { LineReader } from './lineReader'
import { TvRefusalError } from '../tv/tvRefusals'
import { ToolError } from './toolError'

const hasFile = process.platform !== 'win32'
let userDataDir: string
let server: AssistantControlServer
const activity: AssistantActivity[] = []
const handlers: ToolHandlers = {
  list_tvs: async (args) => ({ given: args }),
  remove_art_from_collection: async (args) => ({ given: args }),
  search_art: async ({ query }) => ({ length: String(query).length }),
  connect_tv: () => Promise.reject(new ToolError('No TVs are saved.')),
  disconnect_tv: async (_args, chat) => {
    const isNew = chat.tvKey === undefined
    chat.tvKey = null
    return { is: isNew ? 'a new chat' : 'a known chat' }
  },
  show_tv_art: () => Promise.reject(new Error('the TV refused.')),
  set_slideshow: () => Promise.reject(new TvRefusalError(-7)),
  get_tv_status: async (_args, chat) => ({ of: chat.tvKey }),
}
const createControlServer = () =>
  new AssistantControlServer({
    userDataDir,
    appVersion: '1.2.3',
    socketPath: testSocketAddress(userDataDir),
    handlers,
    onActivity: (event) => activity.push(event),
    touchMs: 20,
  })

beforeEach(async () => {
  userDataDir = testFolder()
  activity.length = 0
  server = createControlServer()
  server.start()
  await eventually(() => expect(existsSync(join(userDataDir, 'assistant.json'))).toBe(true))
})
afterEach(() => {
  server.stop()
})

interface Reply {
  id: unknown
  result?: unknown
  error?: { message: string }
}

function connectClient() {
  const replies: Reply[] = []
  const socket: Socket = connect(testSocketAddress(userDataDir))
  socket.on('error', () => {})
  const reader = new LineReader((line) => replies.push(JSON.parse(line) as Reply))
  socket.on('data', (chunk) => reader.push(chunk))
  return {
    socket,
    replies,
    write: (line: string) => socket.write(`${line}\n`),
    async ask(method: string, params?: unknown) {
      const id = `${method} ${Math.random()}`
      socket.write(`${JSON.stringify({ id, method, params })}\n`)
      return eventually(() => {
        const reply = replies.find((one) => one.id === id)
        if (!reply) throw new Error('No reply yet')
        return reply.error?.message ?? reply.result
      })
    },
  }
}

const call = (name: string, args?: object) => ({ name, arguments: args, client: 'a', connectorVersion: 2 })

test('while access is off, the server only says that it exists and refuses all tools; switching it on is stored', async () => {
  const { ask } = connectClient()
  expect(JSON.parse(readFileSync(join(userDataDir, 'assistant.json'), 'utf8'))).toEqual({
    protocol: 1,
    socketPath: testSocketAddress(userDataDir),
    pid: process.pid,
    appVersion: '1.2.3',
  })
  if (hasFile) expect(statSync(testSocketAddress(userDataDir)).mode & 0o777).toBe(0o600)
  expect(await ask('hello')).toEqual({ protocol: 1, appVersion: '1.2.3', enabled: false })
  expect(await ask('describe', [])).toMatchObject({ connectorVersion: 2, tools: { length: 22 } })
  expect(await ask('callTool', call('list_tvs'))).toContain('"Allow AI Agents"')
  expect(await ask('callTool', { name: 'list_tvs' })).toContain('Update Claude Desktop Extension')

  expect(server.setEnabled(true)).toMatchObject({ enabled: true, listening: true, lastActivity: null })
  expect(await ask('callTool', call('list_tvs'))).toEqual({ given: {} })
  expect(server.getStatus().lastActivity).toMatchObject({ tool: 'list_tvs', client: 'a' })
  expect(createControlServer().getStatus().enabled).toBe(true)
})

test('a ToolError reaches the assistant unchanged, any other error gets an introduction', async () => {
  server.setEnabled(true)
  const { ask } = connectClient()
  activity.length = 0
  expect(await ask('callTool', call('connect_tv'))).toBe('No TVs are saved.')
  expect(await ask('callTool', call('show_tv_art'))).toBe("Orvella couldn't do that: the TV refused.")
  expect(await ask('callTool', call('toString'))).toBe('Unknown tool toString')
  expect(await ask('shutDown')).toBe('Unknown method shutDown')
  expect(activity).toEqual([
    { phase: 'start', tool: 'connect_tv', client: 'a' },
    { phase: 'error', tool: 'connect_tv', client: 'a', message: 'No TVs are saved.' },
    { phase: 'start', tool: 'show_tv_art', client: 'a' },
    { phase: 'error', tool: 'show_tv_art', client: 'a', message: 'the TV refused.' },
    { phase: 'error', tool: 'toString', client: 'a', message: 'Unknown tool toString' },
    { phase: 'error', client: null, message: 'Unknown method shutDown' },
  ])
})

test('refusals of a TV and unusable arguments are explained', async () => {
  server.setEnabled(true)
  const { ask } = connectClient()
  expect(await ask('callTool', call('set_slideshow'))).toContain('Make sure that its Art Mode works')
  expect(await ask('callTool', call('list_tvs', { limit: {} }))).toEqual({ given: { limit: {} } })
  expect(await ask('callTool', call('show_tv_art', { content_id: { toString: 1 } }))).toBe(
    'content_id must be of the type string.',
  )
  expect(
    await ask('callTool', call('show_tv_art', { content_id: 'MY_F0001', tv_name: 'Hallway' })),
  ).toContain('Call connect_tv with this tv_name first')
})

test('an optional argument that an AI app sends as null counts as left out', async () => {
  server.setEnabled(true)
  expect(await connectClient().ask('callTool', call('list_tvs', { name: 'Calm', color: null }))).toEqual({
    given: { name: 'Calm' },
  })
})

test('confirmations and lists that an AI app sends as text count', async () => {
  server.setEnabled(true)
  const args = { artwork_ids: '["sea", "hills"]', confirm: 'True', collection_id: 'true' }
  expect(await connectClient().ask('callTool', call('remove_art_from_collection', args))).toEqual({
    given: { artwork_ids: ['sea', 'hills'], confirm: true, collection_id: 'true' },
  })
})

test('an AI app is listed once, until its connection closes', async () => {
  const [one, other] = [connectClient(), connectClient()]
  await one.ask('presence', { client: 'claude-ai' })
  await one.ask('presence', { client: 'another name' })
  await other.ask('presence', { client: 'cursor', connectorVersion: 2 })
  expect(server.getStatus()).toMatchObject({
    connections: ['claude-ai', 'cursor'],
    outdatedConnections: ['claude-ai'],
  })
  one.socket.destroy()
  await eventually(() => expect(server.getStatus().connections).toEqual(['cursor']))
  expect(activity.filter(({ phase }) => phase === 'connections')).toHaveLength(3)
})

test('a chat is forgotten when its adapter disconnects; all chats without an id count as one', async () => {
  server.setEnabled(true)
  const { ask } = connectClient()
  const from = async (chat?: string) => {
    const { is } = (await ask('callTool', { ...call('disconnect_tv'), chat })) as { is: string }
    return is
  }
  const one = connectClient()
  await one.ask('presence', { client: 'a', chat: 'one' })
  expect([await from('one'), await from('one'), await from('other')]).toEqual([
    'a new chat',
    'a known chat',
    'a new chat',
  ])
  expect([await from(), await from()]).toEqual(['a new chat', 'a known chat'])
  one.socket.destroy()
  await eventually(() => expect(server.getStatus().connections).toEqual([]))
  expect([await from('one'), await from('other'), await from()]).toEqual([
    'a new chat',
    'a known chat',
    'a known chat',
  ])
})

test('a chat that was begun before a restart keeps the TV that its adapter names', async () => {
  server.setEnabled(true)
  const { ask, replies } = connectClient()
  const status = (chat: string, tvKey?: string) => ask('callTool', { ...call('get_tv_status'), chat, tvKey })
  expect(await status('one', 'hallway')).toEqual({ of: 'hallway' })
  expect(await status('one', 'an old answer')).toEqual({ of: 'hallway' })
  expect(replies.at(-1)).toMatchObject({ tvKey: 'hallway' })
  expect(await status('other')).toEqual({})
})

test('a line can arrive in pieces and have any length; invalid lines are ignored', async () => {
  server.setEnabled(true)
  const { ask, write, socket, replies } = connectClient()
  for (const line of ['', '{broken', 'null', '[1]', '"text"']) write(line)
  const bytes = Buffer.from(`${JSON.stringify({ id: 'é', method: 'hello' })}\n`)
  const middle = bytes.indexOf(0xc3) + 1
  socket.write(bytes.subarray(0, middle))
  await new Promise((resolve) => setTimeout(resolve, 20))
  socket.write(bytes.subarray(middle))
  await eventually(() => expect(replies.map(({ id }) => id)).toEqual(['é']))
  const picture = 40 * 1024 * 1024
  expect(await ask('callTool', call('search_art', { query: 'A'.repeat(picture) }))).toEqual({
    length: picture,
  })

  socket.write('x'.repeat(50 * 1024 * 1024))
  await eventually(() => expect(socket.closed).toBe(true))
})

test.runIf(hasFile)('the server listens elsewhere if another user’s file is in its place', async () => {
  server.stop()
  // Creates a folder at the socket's path. It stands for another user's file, because the server can't delete it
  // either.
  mkdirSync(testSocketAddress(userDataDir))
  server = createControlServer()
  server.start()
  await eventually(() => expect(server.getStatus().listening).toBe(true))
  const { socketPath } = server.getStatus()
  expect(socketPath).not.toBe(testSocketAddress(userDataDir))
  await eventually(() =>
    expect(readFileSync(join(userDataDir, 'assistant.json'), 'utf8')).toContain(socketPath),
  )
})

test.runIf(hasFile)(
  'the server is found again after the system has deleted its socket file, and open connections stay',
  async () => {
    const before = connectClient()
    await before.ask('hello')
    const socketPath = testSocketAddress(userDataDir)
    utimesSync(socketPath, 0, 0)
    await eventually(() => expect(statSync(socketPath).mtimeMs).toBeGreaterThan(0))
    rmSync(socketPath)
    await eventually(() => expect(existsSync(socketPath)).toBe(true))
    expect(await connectClient().ask('hello')).toMatchObject({ appVersion: '1.2.3' })
    expect(await before.ask('hello')).toMatchObject({ appVersion: '1.2.3' })
    expect(statSync(socketPath).mode & 0o777).toBe(0o600)
  },
)

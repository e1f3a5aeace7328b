import { writeFileSync } from 'node:fs'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { testFolder, testSocketAddress } from '../../storage/testFolder'
import { firstPreviewsThatFitIntoAnswer, type Thumbnail } from '../previewThumbnails'
import { callApplication } from './runningApplication'
import { chatGptIfItStartedAdapter, addChatGptIfItStartedAdapter } from './clientName'
import { possibleInstallPaths, addAppNameOrImageData } from './relay'
import { toMcpToolResult } from './toolResult'

test('an app that starts the adapter through another program is shown with its own name', async () => {
  const processes: Record<number, string> = {
    50: ' 40 /usr/bin/node codex\n',
    40: '1 /Applications/ChatGPT.app/Contents/MacOS/ChatGPT\n',
  }
  const host = () => chatGptIfItStartedAdapter('darwin', async (pid) => processes[pid] ?? '', 50)
  expect(await addChatGptIfItStartedAdapter('codex-mcp-client', host)).toBe('codex-mcp-client (ChatGPT)')
  expect(await addChatGptIfItStartedAdapter('chatgpt-2', host)).toBe('chatgpt-2')
  expect(await addChatGptIfItStartedAdapter('', host)).toBeNull()
  const withoutProcessList = () =>
    chatGptIfItStartedAdapter('linux', () => Promise.reject(new Error('No ps')), 50)
  expect(await addChatGptIfItStartedAdapter('cursor', withoutProcessList)).toBe('cursor')
})

test('pictures are sent in order; the note about the card only if the app can show one', () => {
  const picture = { data: 'QQ==', mimeType: 'image/jpeg' as const }
  const result = { count: 3, _viewImages: [picture, null, picture] }
  const { content, structuredContent, _meta } = toMcpToolResult(result, true)
  expect(content.map(({ type }) => type)).toEqual(['text', 'image', 'image', 'text'])
  expect(structuredContent).toEqual({ count: 3 })
  expect(_meta!['orvella/previews']).toEqual([
    'data:image/jpeg;base64,QQ==',
    null,
    'data:image/jpeg;base64,QQ==',
  ])
  expect(toMcpToolResult(result, false).content).toHaveLength(3)
  expect(toMcpToolResult({ _images: [null] }, true).content).toHaveLength(1)
  expect(toMcpToolResult(null, true)).not.toHaveProperty('_meta')
})

test('a long list of art stays below the megabyte that Claude Desktop accepts', () => {
  const pictures = Array(100).fill({ data: 'A'.repeat(30_000), mimeType: 'image/jpeg' }) as Thumbnail[]
  const { length } = JSON.stringify(
    toMcpToolResult({ _viewImages: firstPreviewsThatFitIntoAnswer(pictures) }, true),
  )
  expect(length).toBeGreaterThan(500_000)
  expect(length).toBeLessThan(900_000)
})

test('image files and the app’s name are read outside the sandbox, because programs inside can’t read them', async () => {
  const path = join(testFolder(), 'small.png')
  writeFileSync(path, 'picture')
  const name = async () => 'codex (ChatGPT)'
  const prepared = async (message: object) =>
    JSON.parse(await addAppNameOrImageData(JSON.stringify(message), name)) as { params: object }
  const call = (args: object) => ({ id: 1, method: 'tools/call', params: { name: 'a', arguments: args } })
  expect(await prepared(call({ image_path: path, title: 'b' }))).toEqual(
    call({ title: 'b', image_data: Buffer.from('picture').toString('base64') }),
  )
  expect(await prepared(call({ image_path: '/missing' }))).toEqual(call({ image_path: '/missing' }))
  const hello = { id: 0, method: 'initialize', params: { clientInfo: { name: 'codex' } } }
  expect((await prepared(hello)).params).toEqual({ clientInfo: { name: 'codex (ChatGPT)' } })
  expect(await addAppNameOrImageData('{broken')).toBe('{broken')
})

test('a call fails when Orvella quits during it', async () => {
  const folder = testFolder()
  const socketPath = testSocketAddress(folder)
  const orvella = createServer((socket) => socket.once('data', () => socket.destroy())).listen(socketPath)
  await once(orvella, 'listening')
  onTestFinished(() => void orvella.close())
  writeFileSync(join(folder, 'assistant.json'), JSON.stringify({ socketPath }))
  vi.stubEnv('ORVELLA_DATA', folder)
  onTestFinished(() => void vi.unstubAllEnvs())
  await expect(callApplication('callTool', {})).rejects.toThrow("Orvella isn't running.")
})

test.runIf(process.getuid)('no request goes to a socket of another user', async () => {
  const folder = testFolder()
  const socketPath = testSocketAddress(folder)
  const received = vi.fn()
  const stranger = createServer(received).listen(socketPath)
  await once(stranger, 'listening')
  onTestFinished(() => void stranger.close())
  writeFileSync(join(folder, 'assistant.json'), JSON.stringify({ socketPath }))
  vi.stubEnv('ORVELLA_DATA', folder)
  vi.spyOn(process, 'getuid').mockReturnValue(process.getuid!() + 1)
  onTestFinished(() => void vi.unstubAllEnvs())
  await expect(callApplication('callTool', {})).rejects.toThrow("Orvella isn't running.")
  vi.restoreAllMocks()
  expect(received).not.toHaveBeenCalled()
})

test('the running application is found in any folder, and no other program is taken for it', () => {
  const list = [
    '/Users/ada/My Apps/Orvella.app/Contents/MacOS/Orvella --hidden',
    '/usr/bin/less /Orvella.app/Contents/MacOS/Orvella.txt',
    'Orvella.app/Contents/MacOS/Orvella',
  ].join('\n')
  expect(possibleInstallPaths(list)).toEqual(['/Users/ada/My Apps/Orvella.app', '/Applications/Orvella.app'])
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AssistantRendererRequest } from '../../shared/bridge/assistant'
import { ScriptedDesktop } from '../../platform/scripted/desktop'
import { MainWindowRequests } from './mainWindowRequests'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function open() {
  const window = new ScriptedDesktop().createWindow({
    page: '/',
    title: 'Orvella',
    width: 1,
    height: 1,
    resizable: true,
    maximizable: true,
    show: true,
    backgroundColor: '#000',
  })
  const sent: AssistantRendererRequest[] = []
  const requests = new MainWindowRequests({
    mainWindow: () => window,
    wake: () => {},
    send: (_window, request) => void sent.push(request),
  })
  return { window, sent, requests }
}

test('answers are matched to their requests in any order; late and unexpected ones are ignored', async () => {
  const { window, sent, requests } = open()
  window.finishLoading()
  const tvs = requests.ask('listTvs')
  const art = requests.ask('addArt', { collectionId: 'c' })
  const slow = requests.ask('listCollections', {}, { timeoutMs: 50 })
  const outcome = expect(slow).rejects.toThrow("Orvella's window didn't answer in time.")

  requests.receiveAnswer(sent[1]!.id, { error: 'No collection with that id.' })
  requests.receiveAnswer(sent[0]!.id, { result: ['Living Room'] })
  requests.receiveAnswer(77, { result: 'nobody asked' })
  await expect(art).rejects.toThrow('No collection with that id.')
  expect(await tvs).toEqual(['Living Room'])

  await vi.advanceTimersByTimeAsync(50)
  await outcome
  requests.receiveAnswer(sent[2]!.id, { result: 'too late' })
})

test('without a main window, the request fails at once', async () => {
  const requests = new MainWindowRequests({
    mainWindow: () => null,
    wake: () => {},
    send: () => {},
  })
  await expect(requests.ask('listTvs')).rejects.toThrow("Open Orvella's main window, then try again.")
  expect(vi.getTimerCount()).toBe(0)
})

test('if nobody opens the window, the request fails before AI apps give up', async () => {
  const { sent, requests } = open()
  const outcome = expect(requests.ask('listTvs')).rejects.toThrow("Open Orvella's main window")
  await vi.advanceTimersByTimeAsync(21_000)
  await outcome
  expect(sent).toEqual([])
})

test('if a page closes before it has answered, the next page is asked, but only for requests that change nothing', async () => {
  const { window, sent, requests } = open()
  const early = requests.ask('listTvs')
  expect(sent).toEqual([])
  window.finishLoading()
  await vi.advanceTimersByTimeAsync(200)
  const change = requests.ask('removeArt')
  const refused = expect(change).rejects.toThrow('See whether it is done')
  expect(sent.map(({ op }) => op)).toEqual(['listTvs', 'removeArt'])

  window.reload()
  await vi.advanceTimersByTimeAsync(200)
  await refused
  expect(sent.map(({ op }) => op)).toEqual(['listTvs', 'removeArt', 'listTvs'])
  requests.receiveAnswer(sent[2]!.id, { result: 'here' })
  expect(await early).toBe('here')
})

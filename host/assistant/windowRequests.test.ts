import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AssistantRendererRequest } from '../../shared/bridge/assistant'
import { AssistantWindowRequests } from './windowRequests'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('Answers find their question, in any order; late and unasked ones change nothing', async () => {
  const sent: AssistantRendererRequest[] = []
  const requests = new AssistantWindowRequests((request) => sent.push(request) > 0)
  const tvs = requests.askAssistantRenderer('listTvs')
  const art = requests.askAssistantRenderer('addArt', { collectionId: 'c' })
  const slow = requests.askAssistantRenderer('listCollections', {}, { timeoutMs: 50 })
  const outcome = expect(slow).rejects.toThrow("Orvella's window didn't answer in time.")

  requests.answer(sent[1]!.id, { error: 'No collection with that id.' })
  requests.answer(sent[0]!.id, { result: ['Living Room'] })
  requests.answer(77, { result: 'nobody asked' })
  await expect(art).rejects.toThrow('No collection with that id.')
  expect(await tvs).toEqual(['Living Room'])

  await vi.advanceTimersByTimeAsync(50)
  await outcome
  requests.answer(sent[2]!.id, { result: 'too late' })
})

test('Without a main window the request fails at once', async () => {
  const requests = new AssistantWindowRequests(() => false)
  await expect(requests.askAssistantRenderer('listTvs')).rejects.toThrow(
    "Open Orvella's main window, then try again.",
  )
  expect(vi.getTimerCount()).toBe(0)
})

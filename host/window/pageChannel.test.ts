import { describe, expect, it } from 'vitest'
import type { DesktopPage, DesktopWindow } from '../../platform/desktop'
import { decodeFrame, encodeMessage } from '../../shared/bridge/wire'
import type { Message } from '../../shared/bridge/wire'
import { createPageRequestHandlers, pushEvent } from './pageChannel'

function openPage() {
  const received: Message[] = []
  const page = {
    destroyed: false,
    window: {} as DesktopWindow,
    send: (frame: string | Uint8Array) => void received.push(decodeFrame(frame)),
  }
  return { page, received }
}

const traffic = createPageRequestHandlers({
  async call(name, context, args) {
    if (name === 'fails') throw new TypeError('No TV')
    if (name === 'odd') return { size: 1n }
    if (name === 'nothing') return undefined
    return { name, args, fromAssistant: context.fromAssistant }
  },
  callSynchronousOrReturnFailure: (name, args) => ({ ok: true, name, args }),
})

const ask = async (page: DesktopPage, name: string, ...args: unknown[]) => {
  traffic.onFrame(page, encodeMessage(['ask', 7, name, args]))
  await new Promise(setImmediate)
}

describe('what pages ask the host', () => {
  it.each<[string, Message]>([
    ['echo', ['answer', 7, { name: 'echo', args: [1], fromAssistant: false }]],
    ['nothing', ['answer', 7]],
    ['fails', ['failure', 7, "Error invoking remote method 'fails': Error: No TV"]],
    ['odd', ['failure', 7, expect.stringContaining("method 'odd': Error: ") as string]],
  ])('the request "%s" gets exactly one answer', async (name, expected) => {
    const { page, received } = openPage()
    await ask(page, name, 1)
    expect(received).toEqual([expected])
  })

  it('sends nothing to a page that was closed meanwhile', async () => {
    const { page, received } = openPage()
    page.destroyed = true
    await ask(page, 'echo')
    pushEvent(page, 'tv.onFound', 1)
    pushEvent(null, 'tv.onFound', 1)
    expect(received).toEqual([])
  })

  it('answers a synchronous request synchronously', () => {
    expect(JSON.parse(traffic.onSynchronousRequest({} as DesktopWindow, '["auth.read",[1]]'))).toEqual([
      { ok: true, name: 'auth.read', args: [1] },
    ])
  })
})

import type { DesktopPage, PageHandlers } from '../../platform/desktop'
import { decodeFrame, encodeMessage, createFailureAnswer } from '../../shared/bridge/wire'
import type { Message } from '../../shared/bridge/wire'

/** The part of the handler registry that pages can call. */
export interface PageCalls {
  call(
    name: string,
    context: { page: DesktopPage | null; fromAssistant: boolean },
    args: unknown[],
  ): Promise<unknown>
  callSynchronousOrReturnFailure(name: string, args: unknown[]): unknown
}

/** Passes the requests of pages on to their handlers, and sends the results back. */
export function createPageRequestHandlers(
  calls: PageCalls,
): Pick<PageHandlers, 'onFrame' | 'onSynchronousRequest'> {
  return {
    onFrame(page, frame) {
      const message = decodeFrame(frame)
      if (message[0] === 'ask') void answer(page, message[1], message[2], message[3])
      if (message[0] === 'tell') void callHandler(page, message[1], message[2]).catch(() => {})
    },
    onSynchronousRequest(_window, text) {
      const [name, args] = JSON.parse(text) as [string, unknown[]]
      return JSON.stringify([calls.callSynchronousOrReturnFailure(name, args)])
    },
  }

  async function answer(page: DesktopPage, id: number, name: string, args: unknown[]): Promise<void> {
    let frame
    try {
      const value = await callHandler(page, name, args)
      frame = encodeMessage(value === undefined ? ['answer', id] : ['answer', id, value])
    } catch (error) {
      frame = encodeMessage(createFailureAnswer(id, name, error))
    }
    if (!page.destroyed) page.send(frame)
  }

  async function callHandler(page: DesktopPage, name: string, args: unknown[]): Promise<unknown> {
    return calls.call(name, { page, fromAssistant: false }, args)
  }
}

/** Sends an event to a page. Does nothing if the page is closed: events aren't kept for later. */
export function pushEvent(page: DesktopPage | null | undefined, name: string, ...payload: unknown[]): void {
  if (page && !page.destroyed) page.send(encodeMessage(['push', name, payload] satisfies Message))
}

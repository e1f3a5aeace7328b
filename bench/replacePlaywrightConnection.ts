import type { Page } from 'playwright-core'
import { WebSocket } from 'ws'
import { devToolsAddress } from '../platform/chromium/testDesktop'

interface Evaluated<T> {
  result: { result: { value: T }; exceptionDetails?: { exception?: { description?: string } } }
}

/**
 * Replaces Playwright's connection to the page by a simple one that can only run functions. Playwright reads everything
 * that the page gets from the host, which would slow down the measured work. `page` can't be used afterwards.
 */
export async function replacePlaywrightConnection(page: Page, userData: string) {
  const address = page.url()
  await page.context().browser()!.close()
  const targets = (await (await fetch(`${devToolsAddress(userData)}/json/list`)).json()) as {
    url: string
    webSocketDebuggerUrl: string
  }[]
  const socket = new WebSocket(targets.find(({ url }) => url === address)!.webSocketDebuggerUrl)
  await new Promise((resolve) => socket.once('open', resolve))

  return {
    async evaluate<A extends unknown[], T>(run: (...args: A) => Promise<T> | T, ...args: A): Promise<T> {
      const expression = `(${run.toString()})(...${JSON.stringify(args)})`
      const answer = new Promise<Buffer>((resolve) => socket.once('message', resolve))
      const params = { expression, awaitPromise: true, returnByValue: true }
      socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
      const { result } = JSON.parse((await answer).toString()) as Evaluated<T>
      if (result.exceptionDetails) throw new Error(result.exceptionDetails.exception?.description)
      return result.result.value
    },
  }
}

import type { AccountServerRequest } from './account'
import type { EventName, EventPayload, GroupName, HostBridge, PageValues } from '../bridge'
import { createBridgeClient } from './client'
import { Listeners } from './pageConnection'
import { errorFromFailure, createFailureAnswer } from './wire'

/** The function with which a test answers a request. It returns the answer, or a promise for it. */
type AnswerOf<F> = F extends (...args: infer A) => Promise<infer R> ? (...args: A) => R | Promise<R> : F

export type FakeAnswers = {
  [G in GroupName]?: { [M in keyof HostBridge[G]]?: AnswerOf<HostBridge[G][M]> }
} & Partial<PageValues>

export interface FakeBridge {
  bridge: HostBridge
  /** The requests and messages that the page has sent, in order. */
  calls: { name: string; args: unknown[] }[]
  /** The arguments with which the page has called one member, such as "tvArt.getArtList". One entry for each call. */
  callsTo(name: string): unknown[][]
  fire<N extends EventName>(name: N, ...payload: EventPayload<N>): void
}

/** Sends a request to the account server like a real host. In tests, this server is simulated. */
async function askAccountServer({ method, path, authorization, body }: AccountServerRequest) {
  const { hostValues } = globalThis as { hostValues?: { accountServer?: string } }
  const response = await fetch(`${hostValues?.accountServer}${path}`, {
    method,
    headers: { 'Content-Type': 'application/json', Authorization: authorization },
    body: JSON.stringify(body),
  })
  return { status: response.status, text: await response.text() }
}

/**
 * A fake host for component tests. If the test sets no answer for a request, the request fails with an error that names
 * it. There are two exceptions: `auth.askAccountServer` then asks the simulated account server, and
 * `auth.pendingCallback` always returns null.
 */
export function createFakeBridge(answers: FakeAnswers = {}): FakeBridge {
  const calls: FakeBridge['calls'] = []
  const listeners = new Listeners()

  const answer = (name: string, args: unknown[]): unknown => {
    calls.push({ name, args })
    const [group, member] = name.split('.') as [GroupName, string]
    const given = (answers[group] as Record<string, (...args: unknown[]) => unknown> | undefined)?.[member]
    if (!given) throw new Error(`This test gives no answer for ${name}`)
    return given(...args)
  }

  const bridge = createBridgeClient(
    {
      async ask(name, args) {
        if (name === 'auth.pendingCallback') return null
        if (name === 'auth.askAccountServer' && !answers.auth?.askAccountServer)
          return askAccountServer(...(args as [AccountServerRequest]))
        try {
          return await answer(name, args)
        } catch (error) {
          throw errorFromFailure(createFailureAnswer(0, name, error))
        }
      },
      askBlocking: answer,
      tell: (name, args) => void calls.push({ name, args }),
      listen: (name, listener) => listeners.add(name, listener),
      removeListeners: (name) => listeners.removeAll(name),
    },
    {
      flags: answers.flags ?? { onboardingComplete: true },
      isMAS: answers.isMAS ?? false,
      isWindowsStore: answers.isWindowsStore ?? false,
      isStoreBuild: answers.isStoreBuild ?? false,
    },
  )
  return {
    bridge,
    calls,
    callsTo: (name) => calls.filter((call) => call.name === name).map((call) => call.args),
    fire: (name, ...payload) => listeners.callAll(name, payload),
  }
}

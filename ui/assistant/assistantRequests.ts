import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'
import { hostBridge } from '../bridge'
import { automationOperations } from './automationOperations'
import { collectionOperations } from './collectionOperations'
import { tvOperations } from './tvOperations'

declare global {
  interface Window {
    /** Set once the requests are answered, however often this page's code is evaluated. */
    __assistantBridge?: boolean
  }
}

/** Their failures are texts that an assistant passes on. */
export type Operations = Record<string, (args: Record<string, unknown>) => Promise<unknown>>

/** What an AI assistant's tools ask of the window's own store. */
const assistantBridge: Operations = { ...tvOperations, ...collectionOperations, ...automationOperations }

export function answerAssistantRequests(): void {
  if (!hostBridge || window.__assistantBridge) return
  window.__assistantBridge = true
  hostBridge.assistant.onRendererRequest((request) => {
    void answer(request).then((payload) => hostBridge.assistant.respond(request.id, payload))
  })
}

async function answer({ op, args }: AssistantRendererRequest): Promise<AssistantAnswer> {
  const operation = Object.hasOwn(assistantBridge, op) && assistantBridge[op]
  if (!operation) return { error: `Unknown operation ${op}` }
  try {
    return { result: await operation(args ?? {}) }
  } catch (error) {
    return { error: (error instanceof Error && error.message) || String(error) }
  }
}

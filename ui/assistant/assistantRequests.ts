import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'
import { hostBridge } from '../bridge'
import { authService } from '../window/account/authService'
import { collectionOperations } from './collectionOperations'
import { tvOperations } from './tvOperations'

declare global {
  interface Window {
    /** True once this page answers requests. Prevents a second listener if this module is loaded again. */
    __assistantBridge?: boolean
  }
}

/** The requests that the window can answer. Their error messages are passed on to the assistant. */
export type Operations = Record<string, (args: Record<string, unknown>) => Promise<unknown>>

/** All requests of the host that need the window's store, for assistants' tools, automations and the tray. */
const assistantBridge: Operations = {
  ...tvOperations,
  ...collectionOperations,
  describeAutomations: async (args) => (await automations()).describeAutomations(args),
  rebuildSteps: async (args) => (await automations()).rebuildSteps(args),
  // Gets a new access token. It isn't returned here, because the window passes each new token on to the host anyway.
  renewSession: async () => void (await authService.refreshToken()),
  checkForUpdates: async () => (await import('../updates/checkForUpdates')).checkForUpdates(),
}

/**
 * `automationOperations` is loaded at the first request about automations. It needs the code of the automation wizard,
 * which would slow down each start.
 */
const automations = () => import('./automationOperations')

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

import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'
import { hostBridge } from '../bridge'
import { authService } from '../window/account/authService'
import { collectionArtOperations } from '../assistant/collectionArtOperations'
import { collectionOperations } from '../assistant/collectionOperations'
import { tvOperations } from '../assistant/tvOperations'

declare global {
  interface Window {
    /** True once this page answers requests. Prevents a second listener if this module is loaded again. */
    __assistantBridge?: boolean
  }
}

/**
 * Functions that answer the host's requests, by the name of the request. If a function throws, the host gets the
 * error's message, and passes it on if an AI app has asked.
 */
export type Operations = Record<string, (args: Record<string, unknown>) => Promise<unknown>>

/**
 * Some requests of AI apps, automations and the tray need the window, for example because only the window knows the
 * user's collections. The host passes these requests on to the functions here.
 */
const operations: Operations = {
  ...tvOperations,
  ...collectionOperations,
  ...collectionArtOperations,
  describeAutomations: async (args) => (await loadAutomationOperations()).describeAutomations(args),
  rebuildSteps: async (args) => (await loadAutomationOperations()).loadStepsWithCurrentPictures(args),
  // Gets a new access token, but doesn't return the token: the window passes each new one on to the host anyway.
  renewSession: async () => void (await authService.refreshToken()),
  checkForUpdates: async () => (await import('../updates/checkForUpdates')).checkForUpdates(),
}

/**
 * Loads `automationOperations` only at the first request about automations. That module needs the code of the
 * automation wizard, which would slow down each start.
 */
const loadAutomationOperations = () => import('../assistant/automationOperations')

export function answerHostRequests(): void {
  if (window.__assistantBridge) return
  window.__assistantBridge = true
  hostBridge.assistant.onRendererRequest((request) => {
    void answer(request).then((payload) => hostBridge.assistant.respond(request.id, payload))
  })
}

async function answer({ op, args }: AssistantRendererRequest): Promise<AssistantAnswer> {
  const operation = Object.hasOwn(operations, op) && operations[op]
  if (!operation) return { error: `Unknown operation ${op}` }
  try {
    return { result: await operation(args ?? {}) }
  } catch (error) {
    return { error: (error instanceof Error && error.message) || String(error) }
  }
}

import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'
import { hostBridge } from '../bridge'
import { tvDisplayName } from '../window/savedTvs'
import { appStore } from '../window/store/appStore'

declare global {
  interface Window {
    /** Set once the requests are answered, however often this page's code is evaluated. */
    __assistantBridge?: boolean
  }
}

/** What an AI assistant's tools ask of the window's own store. */
const operations: Record<string, (args: Record<string, unknown>) => unknown> = { listTvs }

export function answerAssistantRequests(): void {
  if (!hostBridge || window.__assistantBridge) return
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

function listTvs() {
  const { tvManagement, primaryTvIp } = appStore.getState()
  return {
    tvs: tvManagement.selectedTVs.map((tv) => ({
      name: tvDisplayName(tv),
      model: tv.modelName || null,
      ip: tv.ip,
      primary: tv.ip === primaryTvIp.value,
    })),
  }
}

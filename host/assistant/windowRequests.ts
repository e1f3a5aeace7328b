import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'

interface Waiting {
  resolve: (result: unknown) => void
  reject: (error: Error) => void
  timer: NodeJS.Timeout
}

/** What an assistant's tools ask of the main window's store, matched to the answers by number. */
export class AssistantWindowRequests {
  private readonly pendingAssistantRequests = new Map<number, Waiting>()
  private nextAssistantRequestId = 1

  /** `send` answers false when there is no main window to ask. */
  constructor(private readonly send: (request: AssistantRendererRequest) => boolean) {}

  askAssistantRenderer(
    op: string,
    args: Record<string, unknown> = {},
    { timeoutMs = 60_000 } = {},
  ): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = this.nextAssistantRequestId++
      const timer = setTimeout(() => {
        this.pendingAssistantRequests.delete(id)
        reject(new Error("Orvella's window didn't answer in time."))
      }, timeoutMs)
      this.pendingAssistantRequests.set(id, { resolve, reject, timer })
      if (!this.send({ id, op, args })) {
        this.answer(id, { error: "Open Orvella's main window, then try again." })
      }
    })
  }

  /** An answer that nobody waits for any more is dropped. */
  answer(id: number, payload: AssistantAnswer): void {
    const request = this.pendingAssistantRequests.get(id)
    if (!request) return
    this.pendingAssistantRequests.delete(id)
    clearTimeout(request.timer)
    if ('error' in payload && payload.error) request.reject(new Error(payload.error))
    else request.resolve('result' in payload ? payload.result : undefined)
  }
}

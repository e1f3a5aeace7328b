import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'
import { PageQuestions } from '../bridge/pageQuestions'

/** What an assistant's tools ask of the main window's store. */
export class AssistantWindowRequests {
  private readonly questions = new PageQuestions<AssistantAnswer>()

  /** `send` answers false when there is no main window to ask. */
  constructor(private readonly send: (request: AssistantRendererRequest) => boolean) {}

  async askAssistantRenderer(
    op: string,
    args: Record<string, unknown> = {},
    { timeoutMs = 60_000 } = {},
  ): Promise<unknown> {
    const answer = await this.questions.ask((id) => {
      if (!this.send({ id, op, args })) throw new Error("Open Orvella's main window, then try again.")
    }, timeoutMs)
    if ('error' in answer && answer.error) throw new Error(answer.error)
    return 'result' in answer ? answer.result : undefined
  }

  answer(id: number, answer: AssistantAnswer): void {
    this.questions.answer(id, answer)
  }
}

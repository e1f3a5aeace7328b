import type { DesktopPage, DesktopWindow } from '../../platform/desktop'
import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'
import { PageQuestions } from '../bridge/pageQuestions'

/** Asking these twice changes nothing. */
const readings = [
  'listTvs',
  'findTv',
  'listCollections',
  'getCollectionArt',
  'describeArt',
  'describeAutomations',
  'rebuildSteps',
]

const LOOK_MS = 100
/** Without a display, a window's page comes when somebody opens it. AI apps give up after a minute. */
const PAGE_MS = 20_000
const NO_WINDOW = "Open Orvella's main window, then try again."

/** What an assistant's tools ask of the main window's store. */
export class AssistantWindowRequests {
  private readonly questions = new PageQuestions<AssistantAnswer>()

  constructor(
    private readonly mainWindow: () => DesktopWindow | null,
    private readonly send: (window: DesktopWindow, request: AssistantRendererRequest) => void,
  ) {}

  /** A window without a page gets one soon: closing it, for one, moves its page into the background. */
  async askAssistantRenderer(
    op: string,
    args: Record<string, unknown> = {},
    { timeoutMs = 60_000 } = {},
  ): Promise<unknown> {
    const start = Date.now()
    let asked: DesktopPage | null = null
    let looking: NodeJS.Timeout | undefined
    try {
      const answer = await this.questions.ask((id) => {
        const look = () => {
          const window = this.mainWindow()
          const isLate = !asked && Date.now() - start > PAGE_MS
          if (!window || window.destroyed || isLate) throw new Error(NO_WINDOW)
          const { page, loaded } = window
          if (!loaded || !page || page.destroyed || page === asked) return
          if (asked && !readings.includes(op)) {
            throw new Error(
              "Orvella's window was closed meanwhile. See whether it is done before you try again.",
            )
          }
          asked = page
          this.send(window, { id, op, args })
        }
        look()
        looking = setInterval(() => {
          try {
            look()
          } catch (error) {
            this.answer(id, { error: (error as Error).message })
          }
        }, LOOK_MS)
      }, timeoutMs)
      if ('error' in answer && answer.error) throw new Error(answer.error)
      return 'result' in answer ? answer.result : undefined
    } finally {
      clearInterval(looking)
    }
  }

  answer(id: number, answer: AssistantAnswer): void {
    this.questions.answer(id, answer)
  }
}

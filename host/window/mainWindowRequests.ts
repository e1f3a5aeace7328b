import type { DesktopPage, DesktopWindow } from '../../platform/desktop'
import type { AssistantAnswer, AssistantRendererRequest } from '../../shared/bridge/assistant'
import { PageQuestions } from './pageQuestions'

/**
 * Requests that change nothing. If the page is reloaded before it has answered, these requests are sent again. All
 * other requests fail then, because the page may already have carried them out.
 */
const readOnlyRequests = [
  'listTvs',
  'findTv',
  'listCollections',
  'getCollectionArt',
  'getArtwork',
  'describeArt',
  'describeAutomations',
  'rebuildSteps',
]

const CHECK_PAGE_EVERY_MS = 100
/**
 * How long to wait until the page of the main window has loaded. The page may never load, and AI apps give up after a
 * minute.
 */
const PAGE_MS = 20_000
const NO_WINDOW = "Open Orvella's main window, then try again."

interface Context {
  mainWindow(): DesktopWindow | null
  /** Loads the page of a closed window, if it was unloaded to save memory. */
  wake(window: DesktopWindow): void
  send(window: DesktopWindow, request: AssistantRendererRequest): void
}

/** Asks the main window's page for what only this page knows or can do. AI apps, automations and the tray need this. */
export class MainWindowRequests {
  private readonly questions = new PageQuestions<AssistantAnswer>()

  constructor(private readonly context: Context) {}

  /** True while a request waits for the page's answer. */
  get isWaiting(): boolean {
    return this.questions.isWaiting
  }

  /**
   * Sends a request to the page of the main window and returns its answer. If the page isn't loaded at the moment,
   * waits until it is. Throws if there is no main window, or if its page doesn't load or answer in time.
   */
  async ask(op: string, args: Record<string, unknown> = {}, { timeoutMs = 60_000 } = {}): Promise<unknown> {
    const start = Date.now()
    const { mainWindow, wake, send } = this.context
    const closed = mainWindow()
    if (closed) wake(closed)
    let asked: DesktopPage | null = null
    let looking: NodeJS.Timeout | undefined
    try {
      const answer = await this.questions.ask((id) => {
        const sendOncePageIsLoaded = () => {
          const window = mainWindow()
          const isLate = !asked && Date.now() - start > PAGE_MS
          if (!window || window.destroyed || isLate) throw new Error(NO_WINDOW)
          const { page, loaded } = window
          if (!loaded || !page || page.destroyed || page === asked) return
          if (asked && !readOnlyRequests.includes(op)) {
            throw new Error(
              "Orvella's window was opened or closed meanwhile. See whether it is done before you try again.",
            )
          }
          asked = page
          send(window, { id, op, args })
        }
        sendOncePageIsLoaded()
        looking = setInterval(() => {
          try {
            sendOncePageIsLoaded()
          } catch (error) {
            this.receiveAnswer(id, { error: (error as Error).message })
          }
        }, CHECK_PAGE_EVERY_MS)
      }, timeoutMs)
      if ('error' in answer && answer.error) throw new Error(answer.error)
      return 'result' in answer ? answer.result : undefined
    } finally {
      clearInterval(looking)
    }
  }

  receiveAnswer(id: number, answer: AssistantAnswer): void {
    this.questions.receiveAnswer(id, answer)
  }
}

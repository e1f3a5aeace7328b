import { isDeepStrictEqual } from 'node:util'
import type { TvAuthorizationPrompt } from '../../../../shared/bridge/tv'
import type { TvKey } from '../../../../shared/tvKeys'
import { messageThatClosesPrompt } from './allowPromptTexts'

/**
 * Decides what the window says about the TVs' Allow questions. The window shows one prompt at a time. Requests to
 * choose Allow come first, because TVs ask only for a short time. Error messages follow, and stay until the user closes
 * them.
 */
export class AllowPromptsInWindow {
  private readonly questions = new Map<TvKey, TvAuthorizationPrompt>()
  private readonly errors = new Map<TvKey, TvAuthorizationPrompt>()
  /** The TVs whose questions the window has shown. */
  private readonly told = new Set<TvKey>()
  /** The TVs whose questions the user has closed in the window. */
  private readonly closed = new Set<TvKey>()

  /** The prompt that the window shows now. */
  shown: TvAuthorizationPrompt | null = null

  constructor(private readonly push: (prompt: TvAuthorizationPrompt) => void) {}

  /**
   * `prompt` is a TV's Allow question, or an error message about it. If `mustShow` is true, it is shown. If not:
   * - A question is shown if it replaces this TV's error message, or if the user was told about this TV's question
   *   before and hasn't closed it. Any other question is stored for `showQuestionEvenIfClosed`.
   * - An error message is shown if the user was told about this TV's question before. If not, it is dropped.
   */
  showOrRememberIfQuestion(tvKey: TvKey, prompt: TvAuthorizationPrompt, mustShow: boolean): void {
    if (prompt.waiting) this.questions.set(tvKey, prompt)
    else this.questions.delete(tvKey)
    if (mustShow || (prompt.waiting && this.errors.has(tvKey))) this.markAsShown(tvKey)
    if (this.told.has(tvKey)) {
      this.errors.delete(tvKey)
      if (!prompt.waiting) this.errors.set(tvKey, prompt)
    }
    this.updateShownPrompt()
  }

  /** Shows a TV's question even if the user has closed it, because work on this TV needs their answer now. */
  showQuestionEvenIfClosed(tvKey: TvKey): void {
    if (!this.questions.has(tvKey)) return
    this.markAsShown(tvKey)
    this.errors.delete(tvKey)
    this.updateShownPrompt()
  }

  /** Shows a TV's question, unless the window has shown it before. Returns false if the TV has no question. */
  ensureQuestionWasShown(tvKey: TvKey): boolean {
    if (!this.told.has(tvKey)) this.showQuestionEvenIfClosed(tvKey)
    return this.told.has(tvKey)
  }

  /** Call this when a TV no longer asks. Its error message usually stays, so that the user can read it. */
  withdrawQuestion(tvKey: TvKey, alsoWithdrawError: boolean): void {
    this.questions.delete(tvKey)
    this.told.delete(tvKey)
    if (alsoWithdrawError) this.errors.delete(tvKey)
    this.updateShownPrompt()
  }

  /** Call this when the user has closed the prompt. The window then shows the next prompt, if there is one. */
  hideShown(): void {
    if (this.shown?.waiting) for (const tvKey of this.questions.keys()) this.closed.add(tvKey)
    else
      for (const [tvKey, { phase }] of this.errors) if (phase === this.shown?.phase) this.errors.delete(tvKey)
    this.updateShownPrompt()
  }

  private markAsShown(tvKey: TvKey): void {
    this.told.add(tvKey)
    this.closed.delete(tvKey)
  }

  private updateShownPrompt(): void {
    const questions = [...this.questions].filter(([tvKey]) => this.told.has(tvKey) && !this.closed.has(tvKey))
    const errors = [...this.errors.values()]
    const sameErrors = errors.filter(({ phase }) => phase === errors.at(-1)!.phase)
    const shown = withAllNames(questions.length > 0 ? questions.map(([, prompt]) => prompt) : sameErrors)
    if (isDeepStrictEqual(shown, this.shown)) return
    this.shown = shown
    this.push(shown ?? messageThatClosesPrompt(null))
  }
}

/** Combines the same prompt of several TVs into one that names all these TVs. Null if the list is empty. */
function withAllNames(prompts: readonly TvAuthorizationPrompt[]): TvAuthorizationPrompt | null {
  const last = prompts.at(-1) ?? null
  if (!last?.tv) return last
  const names = prompts.flatMap(({ tv }) => tv?.name ?? [])
  return { ...last, tv: { ...last.tv, name: new Intl.ListFormat('en').format(names) } }
}

import type { TvAuthorizationPrompt } from '../../../shared/bridge/tv'
import type { TvKey } from '../../../shared/tvKeys'

/**
 * Tells the window on which TV to choose Allow. Several TVs may ask at once. The window shows one prompt at a time, so
 * this prompt names all of them.
 */
export class AllowPromptsInWindow {
  private readonly waiting = new Map<TvKey, TvAuthorizationPrompt>()
  /** The TVs whose prompts have been shown in the window and not been withdrawn since. */
  private readonly told = new Set<TvKey>()
  private shown: { tvKey: TvKey; waiting: boolean } | null = null

  /** The prompt that the window shows, unless the user has closed it. */
  lastSent: TvAuthorizationPrompt | null = null

  constructor(private readonly push: (prompt: TvAuthorizationPrompt) => void) {}

  /**
   * Shows a TV's prompt if `mustShow` is true, or if the window has already shown a prompt about the same Allow
   * question. Otherwise, a prompt to choose Allow is only stored for `showAgain`, and an error message is dropped.
   */
  showOrRemember(tvKey: TvKey, prompt: TvAuthorizationPrompt, mustShow: boolean): void {
    if (prompt.waiting) this.waiting.set(tvKey, prompt)
    else this.waiting.delete(tvKey)
    if (mustShow || this.told.has(tvKey)) this.show(tvKey, prompt)
  }

  /** Shows a TV's prompt even if the user has closed it, because work on this TV needs their answer now. */
  showAgain(tvKey: TvKey): void {
    const prompt = this.waiting.get(tvKey)
    if (prompt) this.show(tvKey, prompt)
  }

  /** Shows a TV's prompt if the user doesn't know it yet. Returns false if there is no prompt. */
  showIfNew(tvKey: TvKey): boolean {
    if (!this.told.has(tvKey)) this.showAgain(tvKey)
    return this.told.has(tvKey)
  }

  /**
   * Withdraws a TV's prompt. If the window shows this prompt, it gets another TV's prompt instead, or `completePrompt`
   * if there is none. An error message stays visible unless `isSolved` is true, so that the user can read it.
   */
  withdraw(tvKey: TvKey, completePrompt: TvAuthorizationPrompt, isSolved: boolean): void {
    this.waiting.delete(tvKey)
    const wasTold = this.told.delete(tvKey)
    if (this.shown?.tvKey !== tvKey) {
      // Shows the other TV's prompt again, without the name of this TV.
      if (wasTold && this.shown?.waiting) this.showAgain(this.shown.tvKey)
      return
    }
    if (!this.shown.waiting && !isSolved) return
    const next = [...this.waiting].findLast(([key]) => this.told.has(key))
    if (next) return this.show(...next)
    this.shown = null
    this.send(completePrompt)
  }

  private show(tvKey: TvKey, prompt: TvAuthorizationPrompt): void {
    this.told.add(tvKey)
    this.shown = { tvKey, waiting: prompt.waiting }
    const others = [...this.waiting].filter(([key]) => key !== tvKey && this.told.has(key))
    const names = [prompt, ...others.map(([, other]) => other)].flatMap(({ tv }) => tv?.name ?? [])
    const isShared = prompt.waiting && prompt.tv && names.length > 1
    this.send(
      isShared ? { ...prompt, tv: { ...prompt.tv!, name: new Intl.ListFormat('en').format(names) } } : prompt,
    )
  }

  private send(prompt: TvAuthorizationPrompt): void {
    this.lastSent = prompt.phase === 'authorization_complete' ? null : prompt
    this.push(prompt)
  }
}

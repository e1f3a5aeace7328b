import type { TvAuthorizationPrompt } from '../../../shared/bridge/tv'
import type { PoolTvKey } from '../../../shared/tvKeys'

/** Tells the window where to press Allow. Several TVs may ask at once; it shows the question of one at a time. */
export class TvQuestions {
  private readonly waiting = new Map<PoolTvKey, TvAuthorizationPrompt>()
  /** The TVs whose question the window has heard of. */
  private readonly told = new Set<PoolTvKey>()
  private shown: { tvKey: PoolTvKey; waiting: boolean } | null = null

  constructor(private readonly send: (prompt: TvAuthorizationPrompt) => void) {}

  /** A prompt of a TV's connection. `isWanted` when the user should know of it. */
  heard(tvKey: PoolTvKey, prompt: TvAuthorizationPrompt, isWanted: boolean): void {
    if (prompt.waiting) this.waiting.set(tvKey, prompt)
    else this.waiting.delete(tvKey)
    if (isWanted || this.told.has(tvKey)) this.show(tvKey, prompt)
  }

  /** Shows a TV's question again: somebody needs the answer now, and may have put the first message away. */
  remind(tvKey: PoolTvKey): void {
    const prompt = this.waiting.get(tvKey)
    if (prompt) this.show(tvKey, prompt)
  }

  /** Withdraws a TV's prompt. What went wrong stays to be read, unless `isSolved`. */
  over(tvKey: PoolTvKey, complete: TvAuthorizationPrompt, isSolved: boolean): void {
    this.waiting.delete(tvKey)
    this.told.delete(tvKey)
    if (this.shown?.tvKey !== tvKey || !(this.shown.waiting || isSolved)) return
    const next = [...this.waiting].findLast(([key]) => this.told.has(key))
    if (next) return this.show(...next)
    this.shown = null
    this.send(complete)
  }

  private show(tvKey: PoolTvKey, prompt: TvAuthorizationPrompt): void {
    this.told.add(tvKey)
    this.shown = { tvKey, waiting: prompt.waiting }
    this.send(prompt)
  }
}

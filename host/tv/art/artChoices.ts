import type { TvKey } from '../../../shared/tvKeys'

/**
 * Call this with a TV before showing the chosen art on it, and again after each wait. Returns false if somebody has
 * chosen other art for this TV in the meantime.
 */
export type ClaimTv = (tvKey: TvKey | null) => boolean

/** Numbers each choice of what TVs show, so that a slow choice doesn't replace a later one. */
export class ArtChoices {
  private count = 0
  private readonly latest = new Map<TvKey | null, number>()

  /** Call this as soon as somebody chooses art, before anything is sent. */
  begin(): ClaimTv {
    return this.createClaim(++this.count)
  }

  /**
   * Like `begin`, but for art that Orvella selects by itself, without a user or an automation. Any pending choice
   * replaces this art, even if that choice was made earlier.
   */
  beginWithoutChoice(tvKey: TvKey | null): ClaimTv {
    return this.createClaim(this.latest.get(tvKey) ?? 0)
  }

  private createClaim(choice: number): ClaimTv {
    return (tvKey) => {
      if ((this.latest.get(tvKey) ?? 0) > choice) return false
      this.latest.set(tvKey, choice)
      return true
    }
  }
}

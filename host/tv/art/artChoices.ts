import type { TvKey } from '../../../shared/tvKeys'

/**
 * Claims a TV for a choice of art. Returns false if other art was chosen for the TV later. Call it again after each
 * wait.
 */
export type ClaimTv = (tvKey: TvKey | null) => boolean

/** Numbers the choices of what TVs show, so that an older one that ends late doesn't replace a later one. */
export class ArtChoices {
  private count = 0
  private readonly latest = new Map<TvKey | null, number>()

  /** Call this as soon as somebody chooses art, before anything is sent. */
  begin(): ClaimTv {
    const choice = ++this.count
    return (tvKey) => {
      if ((this.latest.get(tvKey) ?? 0) > choice) return false
      this.latest.set(tvKey, choice)
      return true
    }
  }
}

import type { TvAnswer } from '../../../shared/bridge/tv'
import { eventOf } from '../link/incomingFrame'
import { textOf } from '../../../shared/jsonObject'

export const isArtmodeAnswer = (event: string): boolean => event.includes('artmode_status')

/** The art-mode value in something that a TV says, in lower case, or null when it says none. */
export function artmodeValueOf(answer: TvAnswer): string | null {
  const { value, status } = answer
  const event = eventOf(answer)
  if (event === 'go_to_standby') return 'off'
  const texts = event === 'art_mode_changed' ? [status, value] : isArtmodeAnswer(event) ? [value, status] : []
  return (
    texts
      .map(textOf)
      .find((text) => text !== null)
      ?.toLowerCase() ?? null
  )
}

/**
 * Whether a TV shows art, as it last told itself. Some TVs never answer when asked, so this is the better source.
 * It counts for that TV only, also after a reconnect.
 */
export class ArtModeState {
  private known: { tvIp: string; value: string; updatedAt: number } | null = null

  constructor(
    private readonly changed: (value: string) => void,
    private readonly now: () => number,
  ) {}

  learn(tvIp: string, value: string): void {
    const isNew = this.lastKnown(tvIp)?.value !== value
    this.known = { tvIp, value, updatedAt: this.now() }
    if (isNew) this.changed(value)
  }

  lastKnown(tvIp: string | null): { value: string; updatedAt: number } | null {
    return this.known && this.known.tvIp === tvIp ? this.known : null
  }
}

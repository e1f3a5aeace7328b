import type { ArtmodeStatus, TvAnswer } from '../../../shared/bridge/tv'
import { eventNameOf } from '../connection/messages/tvMessage'
import { stringOrNull } from '../../../shared/jsonObject'

/** Whether a TV's event says if the TV is in Art Mode. */
export const tellsArtMode = (event: string): boolean =>
  event === 'art_mode_changed' || event.includes('artmode_status')

/** The Art Mode value in a TV's message, in lower case, or null if the message has none. */
export function artmodeValueOf(answer: TvAnswer): string | null {
  const { value, status } = answer
  const event = eventNameOf(answer)
  const texts = event === 'art_mode_changed' ? [status, value] : tellsArtMode(event) ? [value, status] : []
  return (
    texts
      .map(stringOrNull)
      .find((text) => text !== null)
      ?.toLowerCase() ?? null
  )
}

/** The Art Mode status in lower case, such as "on". TVs use different field names for it. */
export function normalizeArtModeStatusValue(status: ArtmodeStatus | null | undefined): string | null {
  const value = status?.value ?? status?.status ?? status?.mode ?? status?.artmode
  return typeof value === 'string' ? value.toLowerCase() : null
}

/** Stores the Art Mode status that a TV has last reported, because some TVs never answer a request for it. */
export class ArtModeState {
  lastKnown: { value: string; updatedAt: number } | null = null

  constructor(
    private readonly changed: (value: string) => void,
    private readonly now: () => number,
  ) {}

  noteReportedValue(value: string): void {
    const isNew = this.lastKnown?.value !== value
    this.lastKnown = { value, updatedAt: this.now() }
    if (isNew) this.changed(value)
  }

  /** Call this if the TV may change between art and a programme without reporting it, for example in standby. */
  forget(): void {
    this.lastKnown = null
  }
}

import type { TvArtItem } from '../../../shared/bridge/tv'
import type { Confirmation } from './sentDates'

const MOST_DOUBTS = 2

/** What a TV's art list has shown since Orvella's start: whether the TV keeps the dates that are sent with pictures. */
export class ListedDates {
  /** Whether the TV lists pieces under the dates that Orvella sends along. Null until an upload has shown it. */
  areSentDates: boolean | null = null
  /** True if the TV lists sent pictures without a date. */
  areMissing = false
  /** The dates that were sent to this TV. */
  readonly sent = new Set<string | null | undefined>()
  /** How many pictures the TV seemed to confirm, but didn't list under the date that was sent along. */
  private doubts = 0

  /** Learns from a list that was read after a picture was sent. `confirmation` is the TV's answer, if there was one. */
  learnFrom(artList: readonly TvArtItem[], confirmation?: Confirmation): void {
    // One earlier picture under the date that Orvella sent with it proves that the TV lists these dates. The new picture
    // may not be in the list yet.
    if (artList.some(({ image_date }) => this.sent.has(image_date))) {
      this.areSentDates = true
      return
    }
    if (!confirmation || this.areSentDates !== null) return
    const { isCertain, contentId } = confirmation
    const confirmed = isCertain ? artList.find(({ content_id }) => content_id === contentId) : undefined
    if (confirmed || (!isCertain && ++this.doubts >= MOST_DOUBTS)) this.areSentDates = false
    this.areMissing = confirmed !== undefined && !confirmed.image_date
  }
}

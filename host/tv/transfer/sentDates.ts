import type { TvArtItem } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import type { TvKey } from '../../../shared/tvKeys'
import type { ArtOnTv } from '../art/artOnTv'
import { formatTvDate, parseTvDate } from '../tvDates'
import { ListedDates } from './listedDates'

/** The parts of a TV connection that read the TV's art list. */
export interface ArtLister {
  art: Pick<ArtOnTv, 'getArtListOrEmpty' | 'getArtListOrThrow'>
}

/** The TV that a picture was sent to, and the date that was sent along. */
export interface SentPicture {
  /** Which TV the picture was sent to. Its address may have changed since. */
  tvKey: TvKey
  /**
   * The date that was sent with the picture. Null if the TV accepts none. In the stored list of unconfirmed uploads, it
   * is also null if the TV's art list doesn't show the dates that Orvella sends.
   */
  date: string | null
}

export interface Confirmation {
  contentId?: string
  categoryId?: string
  /**
   * True if the TV has confirmed the upload by the upload's id, or lists the picture. If false, the piece may come from
   * another device.
   */
  isCertain: boolean
  /** The piece's date in the TV's list, if it was read already. */
  listedDate?: string | null
}

interface DateSearchOptions {
  /**
   * How the TV has confirmed the picture. Only with this can Orvella find out that the TV doesn't list the dates that
   * were sent.
   */
  confirmation?: Confirmation
  /**
   * The ids of the pieces that may be the picture. If they include `undefined`, the TV has reported a piece without its
   * id, so any piece may be the picture.
   */
  among?: ReadonlySet<string | undefined>
  /** Rejects if the list can't be read. Without this option, the result is then null. */
  throwOnError?: boolean
}

/**
 * Orvella dates its pictures this far into the future, which is longer than an upload lasts. Other devices, and TVs
 * that use their own clock, use the present time. So a date in the future can only be Orvella's.
 */
const AHEAD_MS = 60_000

const MOST_AHEAD_MS = 60 * 60 * 1000

/**
 * Chooses the dates that are sent along with pictures, and finds pictures by them. Most TVs list a piece under the date
 * that was sent along, so the date identifies the piece. Other TVs list no date, or the time of their own clock.
 * `ListedDates` finds out what a TV does.
 */
export class SentDates {
  private readonly listedDates = new Map<TvKey, ListedDates>()
  private readonly lastSentAt = new Map<TvKey, number>()

  constructor(private readonly now: () => number) {}

  /**
   * Returns the date to send along with the next picture, at least a minute ahead (see `AHEAD_MS`). It is later than
   * all dates before it, and than `latest`, the date of an unconfirmed picture from before a restart. If the TV is
   * known not to list these dates, returns the present time.
   */
  chooseDateToSend(tvKey: TvKey, latest: string | null = null): string {
    const listed = this.listedDatesOf(tvKey)
    if (listed.areSentDates === false) return formatTvDate(new Date(this.now()))
    const usual = this.now() + AHEAD_MS
    const before = parseTvDate(latest) ?? 0
    // `latest` is ignored if it is far in the future, because the computer's clock must have been wrong when that date
    // was chosen.
    const isUsable = before < usual + MOST_AHEAD_MS
    const last = this.lastSentAt.get(tvKey) ?? 0
    const sentAt = Math.max(usual, last + 1000, isUsable ? before + 1000 : 0)
    this.lastSentAt.set(tvKey, sentAt)
    const date = formatTvDate(new Date(sentAt))
    listed.sent.add(date)
    return date
  }

  /** Whether the TV lists pictures under the dates that Orvella sends. Null until an upload has shown it. */
  tvListsSentDates(tvKey: TvKey): boolean | null {
    return this.listedDatesOf(tvKey).areSentDates
  }

  /**
   * Finds this picture on the TV by the date that was sent with it. Null if no piece on the TV has this date, or if the
   * TV's list can't be read.
   */
  async tryToFindPieceByDate(
    { tvKey, date }: SentPicture,
    connection: ArtLister,
    { confirmation, among, throwOnError = false }: DateSearchOptions = {},
  ): Promise<TvArtItem | null> {
    const listed = this.listedDatesOf(tvKey)
    if (!date || listed.areSentDates === false) return null
    const artList = await readFreshList(connection, throwOnError)
    if (!artList) return null
    // The date may have been sent before a restart.
    listed.sent.add(date)
    listed.learnFrom(artList, confirmation)
    const mayBeMeant = (id: string) => !among || among.has(id) || among.has(undefined)
    const pieces = artList.filter((item) => item.image_date === date && mayBeMeant(item.content_id))
    const confirmed = pieces.find(({ content_id }) => content_id === confirmation?.contentId)
    return confirmed ?? (confirmation?.isCertain ? null : (pieces[0] ?? null))
  }

  /**
   * Returns the date of a piece in the TV's list. This is for TVs that date pictures by their own clock. Null if the TV
   * doesn't list the piece or its date, or if the list can't be read.
   */
  async readListedDate(
    tvKey: TvKey,
    contentId: string | undefined,
    connection: ArtLister,
  ): Promise<string | null> {
    const listed = this.listedDatesOf(tvKey)
    if (listed.areMissing || !contentId) return null
    const piece = (await readFreshList(connection))?.find(({ content_id }) => content_id === contentId)
    listed.areMissing = piece !== undefined && !piece.image_date
    return piece?.image_date || null
  }

  private listedDatesOf(tvKey: TvKey): ListedDates {
    const known = this.listedDates.get(tvKey) ?? new ListedDates()
    this.listedDates.set(tvKey, known)
    return known
  }
}

async function readFreshList(connection: ArtLister, throwOnError = false): Promise<TvArtItem[] | null> {
  try {
    return await connection.art.getArtListOrThrow({ forceRefresh: true })
  } catch (error) {
    if (throwOnError) throw error
    console.warn('[Upload] The art list could not be read:', messageOf(error))
    return null
  }
}

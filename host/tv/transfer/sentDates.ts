import type { TvArtItem } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { deviceIdForIp } from '../deviceInformation'
import type { SimpleTvConnection } from '../link/simpleTvConnection'
import { formatDate } from './uploadMessages'

export type ArtLister = Pick<SimpleTvConnection, 'currentTv' | 'getArtList'>

/** Where a picture was sent to, and with which date. */
export interface SentPicture {
  tvIp: string
  /** Null for an old TV that takes no date. */
  date: string | null
}

export interface Confirmation {
  contentId?: string
  categoryId?: string
  /** The TV has named our upload, or lists the picture. Otherwise, the piece may be another device's. */
  isCertain: boolean
}

interface TvDates {
  /** Whether the TV lists pieces under the dates that Orvella sends along. Null until an upload has shown it. */
  areListed: boolean | null
  /** The TV lists sent pictures without a date. */
  hasNone: boolean
  /** How many pictures were missing under their date, though the TV had seemed to confirm them. */
  doubts: number
  lastSentAt: number
  /** All dates that were sent along since Orvella started. */
  sent: Set<string | null | undefined>
}

/**
 * Orvella dates its pictures this far into the future, which is longer than an upload lasts. Other devices and TVs with
 * an own clock use the present time, so a later date can only be Orvella's.
 */
const AHEAD_MS = 60_000

const MOST_DOUBTS = 2

/** The device id of the TV at this address, if it is known. Two TVs may exchange their addresses, but not their ids. */
export const tvIdAt = (tvIp: string): string => deviceIdForIp(tvIp) ?? tvIp

/**
 * Chooses the dates that are sent along with pictures, and finds pictures by them. Most TVs list a piece under the date
 * that came with it, so this date identifies the piece. Other TVs list no date, or one of their own clock. The first
 * upload after the start shows what a TV does.
 */
export class SentDates {
  private readonly tvs = new Map<string, TvDates>()

  constructor(private readonly now: () => number) {}

  /** The date for the next picture to a TV. It is unique, unless the TV is known not to list these dates. */
  next(tvIp: string): string {
    const dates = this.datesOf(tvIp)
    if (dates.areListed === false) return formatDate(new Date(this.now()))
    dates.lastSentAt = Math.max(this.now() + AHEAD_MS, dates.lastSentAt + 1000)
    const date = formatDate(new Date(dates.lastSentAt))
    dates.sent.add(date)
    return date
  }

  areListedBy(tvIp: string): boolean | null {
    return this.datesOf(tvIp).areListed
  }

  /**
   * Reads the TV's list, and returns the piece with exactly the date of this picture. Null if there is none, or if the
   * list can't be read. With a `confirmation`, this also finds out whether the TV lists these dates at all. `among`
   * limits the search to these ids, unless the TV has also reported a new piece without an id.
   */
  async findListed(
    { tvIp, date }: SentPicture,
    connection: ArtLister,
    { confirmation, among }: { confirmation?: Confirmation; among?: ReadonlySet<string | undefined> } = {},
  ): Promise<TvArtItem | null> {
    const dates = this.datesOf(tvIp)
    if (!date || dates.areListed === false || connection.currentTv?.ip !== tvIp) return null
    const artList = await readAnew(connection)
    if (!artList) return null
    const mayBeMeant = (id: string) => !among || among.has(id) || among.has(undefined)
    const pieces = artList.filter((item) => item.image_date === date && mayBeMeant(item.content_id))
    const isConfirmed = ({ content_id }: TvArtItem) => content_id === confirmation?.contentId
    // The TV may not list this picture yet, but already an earlier one.
    const isKnown = pieces.length > 0 || artList.some(({ image_date }) => dates.sent.has(image_date))
    if (isKnown) dates.areListed = true
    else if (confirmation && dates.areListed === null) {
      const confirmed = artList.find(isConfirmed)
      const isProof = confirmation.isCertain ? confirmed !== undefined : ++dates.doubts >= MOST_DOUBTS
      if (isProof) dates.areListed = false
      dates.hasNone = confirmation.isCertain && confirmed !== undefined && !confirmed.image_date
    }
    return pieces.find(isConfirmed) ?? (confirmation?.isCertain ? null : (pieces[0] ?? null))
  }

  /** The date in the TV's list, for a TV that dates pictures by its own clock. Null if it lists no dates. */
  async dateByTv(tvIp: string, contentId: string | undefined, connection: ArtLister): Promise<string | null> {
    const dates = this.datesOf(tvIp)
    if (dates.hasNone || !contentId || connection.currentTv?.ip !== tvIp) return null
    const piece = (await readAnew(connection))?.find(({ content_id }) => content_id === contentId)
    dates.hasNone = piece !== undefined && !piece.image_date
    return piece?.image_date || null
  }

  private datesOf(tvIp: string): TvDates {
    const tv = tvIdAt(tvIp)
    const known = this.tvs.get(tv) ?? {
      areListed: null,
      hasNone: false,
      doubts: 0,
      lastSentAt: 0,
      sent: new Set(),
    }
    this.tvs.set(tv, known)
    return known
  }
}

async function readAnew(connection: ArtLister): Promise<TvArtItem[] | null> {
  try {
    return await connection.getArtList({ forceRefresh: true, throwOnError: true })
  } catch (error) {
    console.warn('[Upload] The art list could not be read:', messageOf(error))
    return null
  }
}

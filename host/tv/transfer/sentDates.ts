import type { TvArtItem } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { deviceIdForIp } from '../deviceInformation'
import type { SimpleTvConnection } from '../link/simpleTvConnection'
import { formatDate } from './uploadMessages'

export type ArtLister = Pick<SimpleTvConnection, 'currentTv' | 'getArtList'>

/** A picture as it went to a TV. */
export interface SentPicture {
  tvIp: string
  /** Null where none goes along. */
  date: string | null
}

export interface Confirmation {
  contentId?: string
  categoryId?: string
  /** It named our upload. Any other may mean somebody else's. */
  isCertain: boolean
}

interface TvDates {
  /** Null until a picture has shown it. */
  areListed: boolean | null
  /** It lists own pictures without any. */
  hasNone: boolean
  doubts: number
  lastSentAt: number
  /** Of this run. */
  sent: Set<string | null | undefined>
}

/**
 * What another device sends meanwhile bears the current second, and so does all that a TV dates by its own clock. A
 * date that lies ahead by more than an upload lasts can only be ours.
 */
const AHEAD_MS = 60_000

const MOST_DOUBTS = 2

/** The TV's own id: two TVs may exchange their addresses. */
export const tvAt = (tvIp: string): string => deviceIdForIp(tvIp) ?? tvIp

/**
 * The dates that go with pictures. Most TVs list a piece under the date that came with it, so that this names the
 * piece for good. Some list none, or one of their own clock. Which kind a TV is shows with its first picture in a run.
 */
export class SentDates {
  private readonly tvs = new Map<string, TvDates>()

  constructor(private readonly now: () => number) {}

  /** No two pictures get the same second, unless the TV has shown not to list it. */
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
   * The piece that the TV lists under exactly the date of this picture, by its list as it is now. Null also when that
   * can't be read, or tells nothing. A confirmation shows besides whether it does. `among` are the only ids that count,
   * where the TV has told any.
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
    // A TV may list this one only later, and the one before it by now.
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

  /** What names a piece on a TV that dates pictures by its own clock. */
  async dateByTv(tvIp: string, contentId: string | undefined, connection: ArtLister): Promise<string | null> {
    const dates = this.datesOf(tvIp)
    if (dates.hasNone || !contentId || connection.currentTv?.ip !== tvIp) return null
    const piece = (await readAnew(connection))?.find(({ content_id }) => content_id === contentId)
    dates.hasNone = piece !== undefined && !piece.image_date
    return piece?.image_date || null
  }

  private datesOf(tvIp: string): TvDates {
    const tv = tvAt(tvIp)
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

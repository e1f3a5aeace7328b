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
  doubts: number
  lastSentAt: number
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
    return formatDate(new Date(dates.lastSentAt))
  }

  areListedBy(tvIp: string): boolean | null {
    return this.datesOf(tvIp).areListed
  }

  /**
   * The piece that the TV lists under exactly the date of this picture, by its list as it is now. Null also when that
   * can't be read, or tells nothing. A confirmation shows besides whether it does.
   */
  async findListed(
    { tvIp, date }: SentPicture,
    connection: ArtLister,
    confirmation?: Confirmation,
  ): Promise<TvArtItem | null> {
    const dates = this.datesOf(tvIp)
    if (!date || dates.areListed === false || connection.currentTv?.ip !== tvIp) return null
    const artList = await readAnew(connection)
    if (!artList) return null
    const pieces = artList.filter(({ image_date }) => image_date === date)
    const isConfirmed = ({ content_id }: TvArtItem) => content_id === confirmation?.contentId
    if (pieces.length > 0) dates.areListed = true
    else if (confirmation && dates.areListed === null) {
      const isProof = confirmation.isCertain && artList.some(isConfirmed)
      if (isProof || ++dates.doubts >= MOST_DOUBTS) dates.areListed = false
    }
    return pieces.find(isConfirmed) ?? pieces[0] ?? null
  }

  private datesOf(tvIp: string): TvDates {
    const tv = tvAt(tvIp)
    const known = this.tvs.get(tv) ?? { areListed: null, doubts: 0, lastSentAt: 0 }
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

import type { Artwork } from '../../shared/artwork'
import type { TvArtItem } from '../../shared/bridge/tv'
import { isSameTv } from '../tv/identity'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { parseImageDate } from '../tv/art/thumbnailFiles'
import type { TrackedTv } from './tvArtworkTrackingService'
import type { TvArtCloudRecord } from './tvArtCloudRecord'
import type { DedupEntry, TvUploadDeduplicationService } from './tvUploadDeduplicationService'

type ArtLister = Pick<SimpleTvConnection, 'currentTv' | 'getArtList'>

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Whether a TV holds a picture already. Only the TV's own list decides. When it can't be read, these fail with the
 * code ART_LIST_UNAVAILABLE and forget nothing.
 */
export class HeldPictures {
  constructor(
    private readonly ledger: TvUploadDeduplicationService,
    private readonly cloudRecord: Pick<TvArtCloudRecord, 'findCopy'>,
  ) {}

  /** The file with this hash, when it was sent to the TV and is still there. */
  async getValidatedDuplicateEntry(
    tv: TrackedTv,
    hash: string,
    connection: ArtLister,
  ): Promise<DedupEntry | null> {
    const entry = await this.ledger.getEntry(tv, hash)
    if (!entry?.contentId || !isSameTv(connection.currentTv, tv)) return null
    if (await isListed(entry, connection)) return entry
    await this.ledger.removeHash(tv, hash)
    return null
  }

  /** The artwork as it comes, when another device of the account has sent it to the TV. */
  async getCloudCopyOnTv(
    tv: TrackedTv,
    artwork: Artwork | null,
    connection: ArtLister,
  ): Promise<DedupEntry | null> {
    if (!artwork || !isSameTv(connection.currentTv, tv)) return null
    const copy = await this.cloudRecord.findCopy(tv, artwork)
    if (!copy) return null
    const { contentId, categoryId, sentAt } = copy
    const entry = { contentId, categoryId, uploadedAt: sentAt || new Date().toISOString() }
    return (await isListed(entry, connection)) ? entry : null
  }
}

/** A list that is a few seconds old may lack what has just been sent, so the TV is asked before it counts. */
async function isListed(entry: DedupEntry, connection: ArtLister): Promise<boolean> {
  for (const forceRefresh of [false, true]) {
    const artList = await connection.getArtList({ throwOnError: true, forceRefresh })
    const item = artList.find(({ content_id }) => content_id === entry.contentId)
    if (item) return !isLaterPiece(item, entry)
  }
  return false
}

/**
 * TVs give the id of a deleted piece to the next one, whoever sends it. The date that a TV lists tells them apart:
 * it may be off by the time zone, but not by a day.
 */
function isLaterPiece({ image_date }: TvArtItem, { uploadedAt }: DedupEntry): boolean {
  return (parseImageDate(image_date) ?? 0) - Date.parse(uploadedAt) > DAY_MS
}

import type { Artwork } from '../../shared/artwork'
import type { TvArtItem } from '../../shared/bridge/tv'
import { isPortraitDimensions } from '../images/dimensions'
import { isSameTv } from '../tv/identity'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { uniqueContentIds } from '../tv/art/artItems'
import { isSamePiece, pieceOf, versionsOf } from '../tv/art/samePiece'
import { parseImageDate } from '../tv/art/thumbnailFiles'
import type { TrackedTv, TvArtworkTrackingService } from './tvArtworkTrackingService'
import type { TvArtCloudRecord } from './tvArtCloudRecord'
import type { DedupEntry, TvUploadDeduplicationService } from './tvUploadDeduplicationService'

type ArtLister = Pick<SimpleTvConnection, 'currentTv' | 'getArtList'>

type Size = Pick<TvArtItem, 'width' | 'height'>

/** The picture's own size; null when it can't be read. Most pictures are new to the TV, and then nobody asks. */
type ReadSize = () => Promise<Size | null>

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Whether a TV holds a picture already. Only the TV's own list decides. When it can't be read, these fail with the
 * code ART_LIST_UNAVAILABLE and forget nothing.
 */
export class HeldPictures {
  constructor(
    private readonly ledger: TvUploadDeduplicationService,
    private readonly cloudRecord: Pick<TvArtCloudRecord, 'findCopy'>,
    private readonly tracking: Pick<TvArtworkTrackingService, 'pruneMissingForTv' | 'wasReplaced'>,
  ) {}

  /** The file with this hash, when it was sent to the TV and is still there. */
  async getValidatedDuplicateEntry(
    tv: TrackedTv,
    hash: string,
    readSize: ReadSize,
    connection: ArtLister,
  ): Promise<DedupEntry | null> {
    const entry = await this.ledger.getEntry(tv, hash)
    if (!entry?.contentId || !isSameTv(connection.currentTv, tv)) return null
    if (await listWith(entry, readSize, connection)) return entry
    await this.ledger.removeHash(tv, hash)
    return null
  }

  /** The artwork as it comes, when another device of the account has sent it to the TV. */
  async getCloudCopyOnTv(
    tv: TrackedTv,
    artwork: Artwork | null,
    readSize: ReadSize,
    connection: ArtLister,
  ): Promise<DedupEntry | null> {
    if (!artwork || !isSameTv(connection.currentTv, tv)) return null
    const copy = await this.cloudRecord.findCopy(tv, artwork)
    if (!copy) return null
    const { contentId, categoryId, sentAt } = copy
    const entry = { contentId, categoryId, uploadedAt: sentAt || new Date().toISOString() }
    const artList = await listWith(entry, readSize, connection)
    if (!artList) return null
    // The account may still name a piece of ours whose id has gone to another one.
    await this.tracking.pruneMissingForTv(tv, uniqueContentIds(artList.map(idOf)), versionsOf(artList))
    return this.tracking.wasReplaced(tv, contentId, sentAt) ? null : entry
  }
}

const idOf = ({ content_id }: TvArtItem) => content_id

/**
 * The TV's list, when it has the piece. One that is a few seconds old may lack what has just been sent, so the TV is
 * asked before that counts.
 */
async function listWith(
  entry: DedupEntry,
  readSize: ReadSize,
  connection: ArtLister,
): Promise<TvArtItem[] | null> {
  for (const forceRefresh of [false, true]) {
    const artList = await connection.getArtList({ throwOnError: true, forceRefresh })
    const item = artList.find(({ content_id }) => content_id === entry.contentId)
    if (item && !isOtherPiece(item, entry) && !liesOtherwise(item, await readSize())) return artList
  }
  return null
}

/** After a TV was turned, the same artwork is another picture. Not all TVs list a size. */
const liesOtherwise = (item: TvArtItem, size: Size | null): boolean =>
  Boolean(size) &&
  Number(item.width) > 0 &&
  Number(item.height) > 0 &&
  isPortraitDimensions(item) !== isPortraitDimensions(size)

/** Whether a TV's list still has a piece that was sent. */
export const isListed = (
  artList: ReadonlyMap<string, TvArtItem>,
  entry: Pick<DedupEntry, 'contentId' | 'uploadedAt' | 'version'>,
): boolean => {
  const item = entry.contentId && artList.get(entry.contentId)
  return Boolean(item) && !isOtherPiece(item as TvArtItem, entry)
}

/**
 * Without its date, a piece that was sent is known from a later one of the same id only by the time of day: what a TV
 * lists may be off by the time zone, but not by a day.
 */
function isOtherPiece(
  item: TvArtItem,
  entry: Pick<DedupEntry, 'contentId' | 'uploadedAt' | 'version'>,
): boolean {
  if (entry.version) return !isSamePiece(pieceOf(item), entry)
  return (parseImageDate(item.image_date) ?? 0) - Date.parse(entry.uploadedAt) > DAY_MS
}

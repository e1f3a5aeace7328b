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

/**
 * Returns the picture's size, or null if it can't be read. A function, because most pictures are new to the TV and
 * don't need it.
 */
type ReadSize = () => Promise<Size | null>

const DAY_MS = 24 * 60 * 60 * 1000

/**
 * Finds out whether a TV already has a picture. The records only say where to look: the TV's own list decides. If the
 * list can't be read, the methods throw an error with the code ART_LIST_UNAVAILABLE and change no records.
 */
export class HeldPictures {
  constructor(
    private readonly ledger: TvUploadDeduplicationService,
    private readonly cloudRecord: Pick<TvArtCloudRecord, 'findCopy'>,
    private readonly tracking: Pick<TvArtworkTrackingService, 'pruneMissingForTv' | 'wasReplaced'>,
  ) {}

  /** The ledger's entry for the file with this hash, if the TV still has the piece. */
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

  /** The piece that another device of the account has sent, if it shows this artwork unframed and is still on the TV. */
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
    // The account's record may be outdated: the TV may have given the id of a deleted piece to another one.
    await this.tracking.pruneMissingForTv(tv, uniqueContentIds(artList.map(idOf)), versionsOf(artList))
    return this.tracking.wasReplaced(tv, contentId, sentAt) ? null : entry
  }
}

const idOf = ({ content_id }: TvArtItem) => content_id

/**
 * Returns the TV's list if it contains the piece, else null. Looks into the cached list first. It may lack a piece that
 * was just sent, so the TV is asked for a new list before the piece counts as missing.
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

/**
 * True if the piece has another orientation than the picture, which happens after a TV was turned. Some TVs list no
 * sizes.
 */
const liesOtherwise = (item: TvArtItem, size: Size | null): boolean =>
  Boolean(size) &&
  Number(item.width) > 0 &&
  Number(item.height) > 0 &&
  isPortraitDimensions(item) !== isPortraitDimensions(size)

/** Whether a TV's list still contains a piece that was sent. */
export const isListed = (
  artList: ReadonlyMap<string, TvArtItem>,
  entry: Pick<DedupEntry, 'contentId' | 'uploadedAt' | 'version'>,
): boolean => {
  const item = entry.contentId && artList.get(entry.contentId)
  return Boolean(item) && !isOtherPiece(item as TvArtItem, entry)
}

/**
 * True if the listed piece is a later one with the same id. If the date of the sent piece isn't known, the time of the
 * upload is compared. The TV's clock may be in another time zone, so only a difference of more than a day counts.
 */
function isOtherPiece(
  item: TvArtItem,
  entry: Pick<DedupEntry, 'contentId' | 'uploadedAt' | 'version'>,
): boolean {
  if (entry.version) return !isSamePiece(pieceOf(item), entry)
  return (parseImageDate(item.image_date) ?? 0) - Date.parse(entry.uploadedAt) > DAY_MS
}

import type { Artwork } from '../../shared/artwork'
import type { TvArtItem } from '../../shared/bridge/tv'
import { isPortraitDimensions } from '../images/isPortraitDimensions'
import type { TvConnection } from '../tv/connection/tvConnection'
import { uniqueContentIds } from '../tv/art/artItemFields'
import { pieceVersionsById } from '../../shared/samePiece'
import { isOtherPiece } from './isStillListed'
import type { TrackedTv, SentArtRecord } from './sentArt/sentArtRecord'
import type { SentArtCloudSync } from './sentArt/sentArtCloudSync'
import type { SentFilesOfComputers } from './sentFilesOfComputers'
import type { LedgerEntry, UploadLedger } from './uploadLedger'
import { tvKeyOf } from '../../shared/tvKeys'

type ArtLister = Pick<TvConnection, 'art'>

type Size = Pick<TvArtItem, 'width' | 'height'>

/**
 * Returns the size of the picture that is to be sent, or null if the file can't be read. Only called if the TV may
 * already have the picture.
 */
export type ReadSize = () => Promise<Size | null>

/**
 * Finds out whether a TV already has a picture. Orvella's records only show which piece to look for, and the TV's own
 * list decides. If the list can't be read, the methods throw an error with the code ART_LIST_UNAVAILABLE and change no
 * records.
 */
export class DuplicateFinder {
  constructor(
    private readonly uploadLedger: UploadLedger,
    private readonly sentArtCloudSync: Pick<SentArtCloudSync, 'findUnframedPiecesListedByAccount'>,
    private readonly sentArt: Pick<SentArtRecord, 'removeMissing' | 'wasReplaced'>,
    private readonly sentFilesOfComputers: Pick<SentFilesOfComputers, 'readOfOthers'>,
  ) {}

  /**
   * Returns the upload ledger's entry for the file with this hash. If the TV no longer has the file's piece, or has it
   * in another orientation, removes the entry and returns null.
   */
  async findUploadedFileOrRemoveEntry(
    tv: TrackedTv,
    hash: string,
    readSize: ReadSize,
    connection: ArtLister,
  ): Promise<LedgerEntry | null> {
    const entry = await this.uploadLedger.getEntry(tv, hash)
    if (!entry?.contentId) return null
    const artList = await readListWith(entry, readSize, connection)
    if (artList) return withListedVersion(entry, artList)
    await this.uploadLedger.removeEntry(tv, hash)
    return null
  }

  /** Returns the file's piece if another computer that shares the library has sent it, and the TV still has it. */
  async findPieceFromSharedLibrary(
    tv: TrackedTv,
    hash: string,
    readSize: ReadSize,
    connection: ArtLister,
  ): Promise<LedgerEntry | null> {
    for (const { [hash]: entry } of await this.sentFilesOfComputers.readOfOthers(tvKeyOf(tv))) {
      if (entry && (await readListWith(entry, readSize, connection))) return entry
    }
    return null
  }

  /**
   * Asks the account whether another device has sent this artwork to the TV, and returns the artwork's piece. Null if
   * no device has sent it, or if the TV no longer has the piece. Also null for an artwork with a crop or mat, because
   * the other device may have framed it differently. Also removes missing pieces from the record of sent art.
   */
  async findUnframedPieceFromOtherDevice(
    tv: TrackedTv,
    artwork: Artwork | null,
    readSize: ReadSize,
    connection: ArtLister,
  ): Promise<LedgerEntry | null> {
    if (!artwork) return null
    const uploads = Object.values(await this.uploadLedger.getEntries(tv))
    for (const {
      contentId,
      categoryId,
      sentAt,
    } of await this.sentArtCloudSync.findUnframedPiecesListedByAccount(tv, artwork)) {
      // The TV may have deleted the other device's piece, and given its id to a picture that this computer sent later.
      // The account may not know this later picture yet.
      if (uploads.some((upload) => upload.contentId === contentId && isLater(upload, sentAt))) continue
      const entry = { contentId, categoryId, uploadedAt: sentAt || new Date().toISOString() }
      const artList = await readListWith(entry, readSize, connection)
      if (!artList) continue
      // The account's record may be outdated: the TV may have deleted the piece and given its id to another one. If so,
      // `removeMissing` notices it, and `wasReplaced` then returns true.
      await this.sentArt.removeMissing(tv, uniqueContentIds(artList.map(idOf)), pieceVersionsById(artList))
      if (!this.sentArt.wasReplaced(tv, contentId, sentAt)) return withListedVersion(entry, artList)
    }
    return null
  }
}

const isLater = ({ uploadedAt }: LedgerEntry, sentAt: string | null) =>
  Date.parse(uploadedAt) > Date.parse(sentAt ?? '')

const idOf = ({ content_id }: TvArtItem) => content_id

/**
 * Returns the TV's list if it contains the piece in the picture's orientation, and otherwise null. The cached list may
 * lack a piece that was just sent, so a new list is requested before the piece counts as missing.
 */
async function readListWith(
  entry: LedgerEntry,
  readSize: ReadSize,
  connection: ArtLister,
): Promise<TvArtItem[] | null> {
  for (const forceRefresh of [false, true]) {
    const artList = await connection.art.getArtListOrThrow({ forceRefresh, expectsArt: forceRefresh })
    const item = artList.find(({ content_id }) => content_id === entry.contentId)
    if (item && !isOtherPiece(item, entry) && !hasOtherOrientation(item, await readSize())) return artList
  }
  return null
}

/**
 * Adds the piece's date in the TV's list, if the entry has none. The account stores no dates, and without one, a scene
 * would show any later piece with the same id.
 */
function withListedVersion(entry: LedgerEntry, artList: readonly TvArtItem[]): LedgerEntry {
  const version = entry.version || pieceVersionsById(artList)[entry.contentId!]
  return { ...entry, ...(version && { version }) }
}

/**
 * True if the piece has another orientation than the picture, which happens after a TV was turned. False if one of the
 * sizes isn't known, because some TVs list no sizes.
 */
export const hasOtherOrientation = (piece: TvArtItem, pictureSize: Size | null): boolean =>
  Boolean(pictureSize) &&
  Number(piece.width) > 0 &&
  Number(piece.height) > 0 &&
  isPortraitDimensions(piece) !== isPortraitDimensions(pictureSize)

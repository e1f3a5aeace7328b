import { setTimeout as pause } from 'node:timers/promises'
import type { TvArtItem } from '../../../shared/bridge/tv'
import type { TvKey } from '../../../shared/tvKeys'
import type { PictureWork } from '../../images/process/pictureWork'
import { uniqueContentIds } from '../art/artItemFields'
import type { ThumbnailRequests } from '../art/thumbnails/thumbnailRequests'
import type { TvTimeLimits } from '../timeLimits'
import { findPieceByThumbnailIfCertain, type SoughtPicture } from './findPieceByThumbnail'
import type { ArtLister, SentDates } from './sentDates'
import type { UnconfirmedUpload } from './unconfirmedUploads'

/** The parts of a TV connection that are needed to find a piece. */
export interface PieceSource extends ArtLister {
  thumbnails: Pick<ThumbnailRequests, 'tryToLoadThumbnail'>
}

/**
 * Finds sent pictures in a TV's art list: by the date that was sent along or, if the TV doesn't list this date, by the
 * thumbnail.
 */
export class SentPieceFinder {
  constructor(
    private readonly dates: SentDates,
    private readonly images: Pick<PictureWork, 'readPixelsOfTinyCopy'>,
    private readonly limits: Pick<TvTimeLimits, 'uploadLook'>,
  ) {}

  /**
   * Returns the ids of the pieces that are on the TV before an upload. Afterwards, a piece with another id must be new.
   * Undefined if they aren't known, or aren't needed because the TV lists pictures under the dates that Orvella sends.
   *
   * The TV is asked for its list only if neither dates nor upload ids can tell the picture from a phone's photo. In all
   * other cases, a cached list is enough.
   */
  async pieceIdsBeforeUpload(
    tvKey: TvKey,
    { acceptsDates, namesUploads }: { acceptsDates: boolean; namesUploads: boolean },
    connection: ArtLister,
  ): Promise<string[] | undefined> {
    const areListed = this.dates.tvListsSentDates(tvKey)
    if (areListed) return undefined
    const mayListDates = acceptsDates && areListed !== false
    const options = { anyAge: true, onlyCached: mayListDates || namesUploads }
    const artList = await connection.art.getArtListOrThrow(options).catch(() => null)
    return artList ? uniqueContentIds(artList.map(({ content_id }) => content_id)) : undefined
  }

  /**
   * Looks once for the picture of a running upload. `reported` has the ids of the new pieces that the TV has reported
   * since it got the picture, and `undefined` for a piece that was reported without an id. Null if the TV's list
   * doesn't show for certain which of them is the picture.
   */
  async findReportedIfCertain(
    sent: UnconfirmedUpload & SoughtPicture,
    reported: ReadonlySet<string | undefined>,
    connection: PieceSource,
  ): Promise<TvArtItem | null> {
    const found = await this.dates.tryToFindPieceByDate(sent, connection, { among: reported })
    if (found || this.dates.tvListsSentDates(sent.tvKey)) return found
    const artList = await connection.art.getArtListOrEmpty({ forceRefresh: true })
    if (reported.has(undefined)) return this.findByThumbnail(sent, artList, sent.others, connection)
    const newPieces = artList.filter(({ content_id }) => reported.has(content_id))
    return this.findByThumbnail(sent, newPieces, [], connection)
  }

  /**
   * Looks for the picture of an upload that has ended without a confirmation. Looks again after a pause, because some
   * TVs list new pieces late. Null only if the TV doesn't have the picture: if the list can't be read, this throws.
   */
  async findUnconfirmed(
    sent: UnconfirmedUpload,
    picture: SoughtPicture,
    connection: PieceSource,
  ): Promise<TvArtItem | null> {
    const { tvKey, date, others, isDateListed } = sent
    const dated = await this.dates.tryToFindPieceByDate(sent, connection, { throwOnError: true })
    if (dated) return dated
    // If the TV lists the sent dates, the picture is only looked for by its date, because thumbnails of similar photos
    // look the same. After Orvella's start, only the stored upload says whether the TV lists them.
    const hasListedDate = this.dates.tvListsSentDates(tvKey) ?? isDateListed
    for (const pauseMs of [0, this.limits.uploadLook]) {
      await pause(pauseMs)
      const artList = await connection.art.getArtListOrThrow({ forceRefresh: true })
      const found = hasListedDate
        ? artList.find(({ image_date }) => image_date === date)
        : await this.findByThumbnail(picture, artList, others, connection)
      if (found) return found
    }
    return null
  }

  private findByThumbnail(
    picture: SoughtPicture,
    artList: readonly TvArtItem[],
    others: readonly string[] | undefined,
    connection: PieceSource,
  ): Promise<TvArtItem | null> {
    const getThumbnail = (contentId: string) => connection.thumbnails.tryToLoadThumbnail(contentId)
    return findPieceByThumbnailIfCertain(picture, { artList, others, getThumbnail }, this.images)
  }
}

import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { ArtworkSnapshot } from '../../../shared/bridge/automations'
import type { Host } from '../../host'
import { isPortraitDimensions } from '../../images/isPortraitDimensions'
import { pathExists } from '../../storage/pathExists'
import { isStillListed } from '../../sending/isStillListed'
import type { TvConnection } from '../../tv/connection/tvConnection'
import { tvKeyOf } from '../../../shared/tvKeys'

export interface ArtworkOnTv {
  contentId: string
  categoryId: string | null
  version: string | null
}

/**
 * Returns an artwork's piece on a TV, or null if the artwork must be sent. Showing a piece needs no download, so it
 * also works while the artwork's source is offline.
 */
export async function findArtworkOnTv(
  { sentArt, library }: Pick<Host, 'sentArt' | 'library'>,
  connection: TvConnection,
  tvOrientation: string | null | undefined,
  artwork: ArtworkSnapshot,
): Promise<ArtworkOnTv | null> {
  const tvKey = tvKeyOf(connection.currentTv)
  if (!tvKey) return null
  const picture = artworkFromRecord(artwork)
  const hasFile =
    picture.localPath && (await pathExists(await library.currentPathOrGivenPath(picture.localPath)))
  // Files of the library never change, so the record of sent art is enough for them. Any other file may have changed
  // since it was sent, so the caller sends it again. `PictureUploads` then skips the upload if the file is still the
  // same.
  const sent = hasFile
    ? await sentArt.findPieceOfLibraryFile(tvKey, picture)
    : (await sentArt.findTvsWithSameFraming([picture]))[0]?.tvs.find((one) => one.tvKey === tvKey)
  if (!sent?.contentId) return null
  const { contentId, categoryId = null, lastSentAt, version = null } = sent
  const list = await connection.art.getArtListOrThrow({ expectsArt: true }).catch(() => [])
  const listed = new Map(list.map((item) => [item.content_id, item]))
  const entry = { contentId, uploadedAt: lastSentAt ?? '', ...(version && { version }) }
  if (!isStillListed(listed, entry)) return null
  const { width, height } = listed.get(contentId)!
  // If the TV was turned after the artwork was sent, the artwork no longer fits.
  const isTurned =
    width && height && isPortraitDimensions({ width, height }) !== (tvOrientation === 'portrait')
  return isTurned ? null : { contentId, categoryId, version }
}

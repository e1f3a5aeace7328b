import type { TvArtItem, TvRecord } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { tvKeyOf } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { isStillListed } from '../isStillListed'
import { syncItemIdsIn, wasSentOnItsOwn } from '../purposes'
import type { SyncedPiece, TvUploads } from '../uploadLedger'
import { isIdOfLibraryFile, type SyncItem } from './syncItems'

// Several computers can share a library. If each only knew the photos that it has sent itself, a TV would get all photos
// a second time as soon as another computer syncs their collection. The account doesn't know the user's own photos, so
// the computers tell each other through the library.

type Services = Pick<Host, 'library' | 'uploadLedger' | 'installation'>

/** Tells the other computers that share the library which of its files this computer has sent to TVs. Never throws. */
export async function shareSentFiles(host: Services & Pick<Host, 'settings'>): Promise<void> {
  const { library, uploadLedger, installation, settings } = host
  try {
    const sent: Record<string, TvUploads> = {}
    for (const tv of settings.current().tv.selectedTVs) {
      const uploads = Object.entries(await uploadLedger.getEntries(tv))
      const isOfLibrary = ([, { collections = {} }]: (typeof uploads)[number]) =>
        Object.values(collections).flat().some(isIdOfLibraryFile)
      sent[tvKeyOf(tv) ?? ''] = Object.fromEntries(uploads.filter(isOfLibrary))
    }
    await library.writeSentFiles(installation.getInstallationId(), sent)
  } catch (error) {
    console.warn('[CollectionSync] Could not tell other computers what was sent:', messageOf(error))
  }
}

/**
 * Adds those of the collection's pictures to the upload ledger that another computer has sent to the TV. The TV must
 * still list their pieces with the same dates, because the other computer's record may be outdated. Never throws.
 */
export async function addPiecesOfOtherComputers(
  { library, uploadLedger, installation }: Services,
  { tv, collectionId }: { tv: TvRecord; collectionId: string },
  items: readonly SyncItem[],
  listed: ReadonlyMap<string, TvArtItem>,
): Promise<void> {
  try {
    const own = Object.entries(await uploadLedger.getEntries(tv))
    const held = own.filter(([, entry]) => isStillListed(listed, entry))
    const known = new Set(held.flatMap(([, entry]) => syncItemIdsIn(entry, collectionId)))
    const isMissing = (id: string) => isIdOfLibraryFile(id) && !known.has(id)
    const missing = new Set(items.map(({ syncItemId }) => syncItemId).filter(isMissing))
    // Each access to a NAS can take seconds.
    if (missing.size === 0) return

    const records = await library.readSentFilesOfOtherComputers(installation.getInstallationId())
    const sent = records.flatMap((record) => Object.entries((record[tvKeyOf(tv) ?? ''] ?? {}) as TvUploads))
    const found = sent.flatMap(([hash, entry]): SyncedPiece[] => {
      const { contentId, categoryId, uploadedAt, version, collections = {} } = entry
      if (!version || !isStillListed(listed, entry)) return []
      // This computer may not know the other collections that need the piece. If the picture is removed from this
      // collection, the piece must stay for them, as if it had also been sent on its own.
      const isSentAlone = wasSentOnItsOwn(entry) || Object.keys(collections).length > 1
      const piece = { contentId, categoryId, uploadedAt, version, collections: {}, isSentAlone }
      return syncItemIdsIn(entry, collectionId)
        .filter((syncItemId) => missing.delete(syncItemId))
        .map((syncItemId) => ({
          hash,
          entry: piece,
          purpose: { collectionId, syncItemId },
          wasSentBySync: true,
        }))
    })
    if (found.length === 0) return
    // Otherwise, the entries of deleted pieces would take precedence over the found ones.
    const names = new Set(found.flatMap(({ hash, entry }) => [hash, entry.contentId]))
    const outdated = own.flatMap(([hash, entry]) => {
      const { contentId } = entry
      const isInTheWay = names.has(hash) || names.has(contentId)
      return contentId && isInTheWay && !isStillListed(listed, entry) ? contentId : []
    })
    await uploadLedger.removeByContentIds(tv, outdated)
    await uploadLedger.addMissingPieces(tv, found)
  } catch (error) {
    console.warn('[CollectionSync] Could not read what other computers have sent:', messageOf(error))
  }
}

import type { ArtworkSnapshot, AutomationAction, AutomationStep } from '../bridge/automations'
import { catalogueOf } from '../artwork/artworkReaders'
import { artworkFromRecord } from '../artwork/artworkRecords'
import { isObject, type JsonObject } from '../jsonObject'

const isFilled = (value: unknown) => typeof value === 'string' && value.trim() !== ''

/** Whether an automation's record of a picture has a file or an address from which the picture can be loaded. */
export function hasFileOrAddress(snapshot: unknown): boolean {
  if (!isObject(snapshot)) return false
  const urls = isObject(snapshot.urls) ? snapshot.urls : {}
  return [
    snapshot.localPath,
    snapshot.full_url,
    snapshot.url,
    urls.raw,
    urls.full,
    urls.regular,
    urls.thumb,
  ].some(isFilled)
}

const isOnThisComputer = (snapshot: unknown): boolean =>
  isObject(snapshot) &&
  (isFilled(snapshot.localPath) || Boolean(snapshot.assetId) || snapshot.kind === 'local')

/**
 * Whether a step shows a picture from a file on this computer. The user's other computers couldn't run such a step, so
 * its automation isn't stored on the account. For a sequence, call this for each step: the sequence itself shows
 * nothing, so the result is false.
 */
export function showsFilesOfThisComputer({ params }: AutomationStep | AutomationAction): boolean {
  const { artwork, imagePool } = params as unknown as JsonObject
  return [artwork, ...(Array.isArray(imagePool) ? imagePool : [])].some(isOnThisComputer)
}

/**
 * Identifies an automation's picture by the first id, path or address in the picture's record. Works of two museums can
 * have the same id, so the result also names the museum. Empty if the record has none of them.
 */
export function getArtworkStableId(artwork: Partial<ArtworkSnapshot> | null | undefined): string {
  if (!artwork) return ''
  const { urls } = artwork
  const catalogue = catalogueOf(artworkFromRecord(artwork))
  const inCatalogue = (id: string | null | undefined) => (id && catalogue ? `${id} (${catalogue})` : id)
  const names: [prefix: string, value: unknown][] = [
    ['asset:', artwork.assetId],
    ['local:', artwork.localPath],
    ['remote:', inCatalogue(artwork.remoteImageId)],
    ['source-image:', inCatalogue(artwork.sourceImageId)],
    ['source-item:', inCatalogue(artwork.sourceItemId)],
    ['id:', inCatalogue(artwork.id)],
    ['full:', artwork.full_url],
    ['url:', artwork.url],
    ['urls-full:', urls?.full],
    ['urls-regular:', urls?.regular],
    ['urls-thumb:', urls?.thumb],
  ]
  const found = names.find(([, value]) => value)
  return found ? found[0] + String(found[1]) : ''
}

import { isObject } from '../../shared/jsonObject'

const isFilled = (value: unknown) => typeof value === 'string' && value.trim() !== ''

/** Whether a piece can be fetched again from what an automation has kept of it. */
export function hasArtworkSource(snapshot: unknown): boolean {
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

/** Only this computer can send it. */
export const isLocalArtworkSnapshot = (snapshot: unknown): boolean =>
  isObject(snapshot) &&
  (isFilled(snapshot.localPath) || Boolean(snapshot.assetId) || snapshot.kind === 'local')

export function validateArtworkSnapshot(snapshot: unknown, message: string): void {
  if (!hasArtworkSource(snapshot)) throw new Error(message)
}

import type { Artwork } from './artwork'
import type { AutomationStep, AutomationAction } from './bridge/automations'
import { isPortableCollageRecipe } from './collageLayouts'
import { isObject, type JsonObject } from './jsonObject'

const isFilled = (value: unknown) => typeof value === 'string' && value.trim() !== ''

/** Whether the snapshot names a file or an address from which the picture can be fetched again. */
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

const isOnThisComputer = (snapshot: unknown): boolean =>
  isObject(snapshot) &&
  (isFilled(snapshot.localPath) || Boolean(snapshot.assetId) || snapshot.kind === 'local')

/** Whether a library file can't be made on the user's other computers: neither from a catalogue nor from a recipe. */
export const isOwnPhoto = ({
  sourceKind,
  originalRemoteEntry,
  recipe,
}: Pick<Artwork, 'sourceKind' | 'originalRemoteEntry' | 'recipe'>): boolean =>
  sourceKind !== 'remote' && !originalRemoteEntry && !isPortableCollageRecipe(recipe)

/**
 * Whether a step shows a picture from a file on this computer. The user's other computers couldn't run such a step, so
 * its automation isn't stored on the account.
 */
export function showsLocalPictures({ params }: AutomationStep | AutomationAction): boolean {
  const { artwork, imagePool } = params as unknown as JsonObject
  return [artwork, ...(Array.isArray(imagePool) ? imagePool : [])].some(isOnThisComputer)
}

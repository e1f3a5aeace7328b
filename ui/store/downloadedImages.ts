import { action, type Action } from 'easy-peasy'
import { jsonStorage } from '../window/jsonStorage'

const key = 'downloadedImages'

/** The pictures that the user has saved as files on this computer, as keys made by `imageDownloadKey`. */
export interface DownloadedImages {
  images: string[]
  addImages: Action<DownloadedImages, (string | null)[]>
}

export const createDownloadedImagesState = (): DownloadedImages => ({
  images: jsonStorage.get<string[]>(key, []).map(withSourceInLowerCase),
  addImages: action((state, keys) => {
    const images = [...new Set([...state.images, ...keys.filter((key) => !!key)])] as string[]
    if (images.length === state.images.length) return
    jsonStorage.set(key, images)
    state.images = images
  }),
})

/** Earlier versions have stored the source as the server spells it, such as "Met". */
const withSourceInLowerCase = (key: string) =>
  key.replace(
    /^((?:variant:[^:]*:[^:]*:)?)([^:]*):/,
    (_, framing: string, source: string) => `${framing}${source.toLowerCase()}:`,
  )

const sets = new WeakMap<readonly string[], ReadonlySet<string>>()

/**
 * The keys of all saved pictures. Returns a set, because grids look up each of their pictures in it. The same set is
 * returned until another picture is saved.
 */
export function downloadedKeys({ images }: Pick<DownloadedImages, 'images'>): ReadonlySet<string> {
  const known = sets.get(images) ?? new Set(images)
  sets.set(images, known)
  return known
}

import { action, type Action } from 'easy-peasy'
import { jsonStorage } from '../window/jsonStorage'

const key = 'downloadedImages'

/** The pictures that the user has saved, as keys made by `imageDownloadKey`. */
export interface DownloadImages {
  images: string[]
  addImages: Action<DownloadImages, (string | null)[]>
}

export const createDownloadImagesState = (): DownloadImages => ({
  images: jsonStorage.get(key, []),
  addImages: action((state, keys) => {
    const images = [...new Set([...state.images, ...keys.filter((key) => !!key)])] as string[]
    if (images.length === state.images.length) return
    jsonStorage.set(key, images)
    state.images = images
  }),
})

const sets = new WeakMap<readonly string[], ReadonlySet<string>>()

/** The download keys as a set, because grids look up each of their pictures. The set is cached for each list. */
export function downloadedKeys({ images }: Pick<DownloadImages, 'images'>): ReadonlySet<string> {
  const known = sets.get(images) ?? new Set(images)
  sets.set(images, known)
  return known
}

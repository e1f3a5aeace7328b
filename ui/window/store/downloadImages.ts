import { action, type Action } from 'easy-peasy'
import { jsonStorage } from '../jsonStorage'

const key = 'downloadedImages'

/** The pictures that the user has saved, by their download keys. */
export interface DownloadImages {
  images: string[]
  addImage: Action<DownloadImages, string | null>
  addImages: Action<DownloadImages, (string | null)[]>
}

export function downloadImages(): DownloadImages {
  const add = (state: { images: string[] }, keys: readonly (string | null)[]) => {
    const images = [
      ...new Set([...state.images, ...keys.filter((key) => key !== null && key !== '')]),
    ] as string[]
    if (images.length === state.images.length) return
    jsonStorage.set(key, images)
    state.images = images
  }
  return {
    images: jsonStorage.get(key, []),
    addImage: action((state, image) => add(state, [image])),
    addImages: action((state, images) => add(state, Array.isArray(images) ? images : [])),
  }
}

const sets = new WeakMap<readonly string[], ReadonlySet<string>>()

/** The download keys as a set, because grids check every tile. The set is cached for each list. */
export function downloadedKeys({ images }: Pick<DownloadImages, 'images'>): ReadonlySet<string> {
  const known = sets.get(images) ?? new Set(images)
  sets.set(images, known)
  return known
}

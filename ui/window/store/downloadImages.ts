import { action, computed, type Action, type Computed } from 'easy-peasy'
import { jsonStorage } from '../jsonStorage'

const key = 'downloadedImages'

/** The pictures that the user has saved, by their download keys. */
export interface DownloadImages {
  images: string[]
  /** For grids, which ask for every tile. */
  known: Computed<DownloadImages, ReadonlySet<string>>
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
    known: computed(({ images }) => new Set(images)),
    addImage: action((state, image) => add(state, [image])),
    addImages: action((state, images) => add(state, Array.isArray(images) ? images : [])),
  }
}

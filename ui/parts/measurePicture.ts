import type { Size } from '../../shared/bridge/pictures'
import { loadableAddress } from './loadableAddress'

/** The size of the picture at an address, or null if the picture can't be loaded. */
export function measurePicture(address: string): Promise<Size | null> {
  return new Promise((resolve) => {
    const picture = new Image()
    picture.onload = () => resolve({ width: picture.naturalWidth, height: picture.naturalHeight })
    picture.onerror = () => resolve(null)
    picture.src = loadableAddress(address)
  })
}

import type { Orientation } from '../../../shared/bridge/pictures'
import { hostBridge } from '../../bridge'

/** The orientation of a picture's file. If the file can't be read, this is "landscape". */
export async function readFileOrientation(path: string): Promise<Orientation> {
  const size = await hostBridge.image.getDimensions(path).catch(() => null)
  return size && size.height > size.width ? 'portrait' : 'landscape'
}

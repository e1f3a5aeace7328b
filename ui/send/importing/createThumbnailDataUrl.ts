import { hostBridge } from '../../bridge'

/** Has the host make a small copy of a picture file, and returns the copy as a data URL. */
export async function createThumbnailDataUrl(filePath: string, maxEdge: number): Promise<string> {
  return `data:image/jpeg;base64,${await hostBridge.image.createThumbnail(filePath, maxEdge)}`
}

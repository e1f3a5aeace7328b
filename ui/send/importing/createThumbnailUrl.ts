import { hostBridge } from '../../bridge'

/** Has the host make a small copy of a picture file, and returns the copy as a data URL. */
export async function createThumbnailUrl(filePath: string, maxEdge: number): Promise<string> {
  return toJpegUrl(await hostBridge.image.createThumbnail(filePath, maxEdge))
}

/** Adds the prefix of a data URL if the host has left it out. */
const toJpegUrl = (answer: string) =>
  answer.startsWith('data:') ? answer : `data:image/jpeg;base64,${answer}`

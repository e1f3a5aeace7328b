import { hostBridge } from '../../bridge'

/** A small copy of a file, made by the host. */
export async function thumbnailUrl(filePath: string, maxEdge: number): Promise<string> {
  return toJpegUrl(await hostBridge.image.createThumbnail(filePath, maxEdge))
}

/** The host answers a picture as base64 alone. */
const toJpegUrl = (answer: string) =>
  answer.startsWith('data:') ? answer : `data:image/jpeg;base64,${answer}`

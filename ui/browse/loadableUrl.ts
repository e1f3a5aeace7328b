import { isArticImageUrl } from '../../shared/articUrl'
import { toProxiedUrl } from '../window/imageUrls'

interface Origin {
  source?: string | null
  /** The account server sets this if the picture can only be loaded through its proxy. */
  needsProxy?: boolean
}

/** The address from which the page can load a picture. Some museums' pictures only load through the server's proxy. */
export const loadableUrl = (url: string | null, { source, needsProxy }: Origin): string | null =>
  needsProxy || source === 'smithsonian' || isArticImageUrl(url) ? toProxiedUrl(url) : url

import { isArticImageUrl } from '../../shared/articUrl'
import { toProxiedUrl } from '../window/imageUrls'

interface Origin {
  source?: string | null
  /** Said by the account server of a picture that only its proxy gets. */
  needsProxy?: boolean
}

/** The address from which a page gets a picture: some museums give theirs only to the account server's proxy. */
export const loadableUrl = (url: string | null, { source, needsProxy }: Origin): string | null =>
  needsProxy || source === 'smithsonian' || isArticImageUrl(url) ? toProxiedUrl(url) : url

import type { Artwork } from '../../shared/artwork'
import type { SamplePicture } from './Samples'

/** The picture as a catalogue tells of it. */
export function artworkOf({ src, title }: SamplePicture): Artwork {
  const full = src.split('?')[0]!
  return { id: full, source: 'samples', title, urls: { thumb: src, regular: `${full}?h=1080`, full } }
}

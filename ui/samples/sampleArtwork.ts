import type { Artwork } from '../../shared/artwork'
import type { SamplePicture } from './Samples'

/** The record of a sample picture, as an art source would return it. */
export function sampleArtwork({ src, title }: SamplePicture): Artwork {
  const full = src.split('?')[0]!
  const original = { source: 'samples', id: full }
  return {
    id: full,
    original,
    source: 'samples',
    title,
    urls: { thumb: src, regular: `${full}?h=1080`, full },
  }
}

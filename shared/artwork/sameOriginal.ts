import type { Original } from '../artwork'
import { isArtSource } from './artSources'

type WithSource = Pick<Original, 'source'> | null | undefined

/**
 * True if the pictures are from two different catalogues. They are different pictures even if their ids are the same,
 * because several museums number their works. False if one of the sources isn't a catalogue.
 */
export const areFromDifferentCatalogues = (left: WithSource, right: WithSource): boolean =>
  left?.source !== right?.source && isArtSource(left?.source) && isArtSource(right?.source)

/**
 * Whether both have the same id, and aren't from two different catalogues. They are then the same picture, even if they
 * are framed differently. If one of the sources is unknown, only the ids count. False if both originals are null.
 */
export const isSameOriginal = (
  left: Original | null | undefined,
  right: Original | null | undefined,
): boolean => left != null && left.id === right?.id && !areFromDifferentCatalogues(left, right)

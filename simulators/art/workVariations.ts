import { Random } from './random'
import { findWork, sizeForIndex, works, type Work } from './works'

/**
 * A part of another work in other colours, often mirrored. Making a variation is much faster than painting a work, so
 * with variations, searches can find hundreds of different pictures.
 */
export interface WorkVariation extends Work {
  original: Work
  /** The part of the original that the variation shows, as fractions of the original's width and height. */
  part: { left: number; top: number; width: number; height: number }
  isMirrored: boolean
  /** The change of hue, in degrees. */
  hue: number
  saturation: number
  brightness: number
}

/** The works that have variations: the first twelve of each kind. */
export const worksWithVariations: readonly Work[] = works.filter(({ id }) => Number(/\d+$/.exec(id)) <= 12)

const titles: ((title: string) => string)[] = [
  (title) => `Study for “${title}”`,
  (title) => `${title} (Second Version)`,
  (title) => `Detail of “${title}”`,
  (title) => `After “${title}”`,
  (title) => `${title}, Sketch`,
]

/** Makes a variation of a work. The same number always gives the same variation. */
export function makeVariation(original: Work, number: number): WorkVariation {
  const id = `${original.id}-study-${number}`
  const random = new Random(id)
  const size = sizeForIndex(random.integer(0, 999))
  // The part has the same proportions as the variation. It is somewhat smaller than the largest part with these
  // proportions.
  const ratio = size.width / size.height / (original.width / original.height)
  const share = random.between(0.62, 0.95)
  const width = Math.min(1, ratio) * share
  const height = Math.min(1, 1 / ratio) * share
  return {
    ...original,
    ...size,
    id,
    title: random.pick(titles)(original.title),
    original,
    part: { left: random.between(0, 1 - width), top: random.between(0, 1 - height), width, height },
    isMirrored: random.chance(0.5),
    hue: random.chance(0.12) ? random.integer(60, 300) : random.integer(-28, 28),
    saturation: random.between(0.45, 1.3),
    brightness: random.between(0.82, 1.12),
  }
}

export const isVariation = (work: Work): work is WorkVariation => 'original' in work

export function findWorkOrVariation(id: string): Work | undefined {
  const [, painted = id, number] = /^(.+)-study-(\d+)$/.exec(id) ?? []
  const work = findWork(painted)
  return work && number ? makeVariation(work, Number(number)) : work
}

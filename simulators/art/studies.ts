import { Random } from './random'
import { findWork, sizeNumber, works, type Work } from './works'

/**
 * A variation of a painted work: a part of it in other colours, often mirrored. Painting a work takes a while, but its
 * studies are made quickly, so they fill the catalogue.
 */
export interface Study extends Work {
  painting: Work
  /** The part of the painting that the study shows, as fractions of the painting's width and height. */
  part: { left: number; top: number; width: number; height: number }
  isMirrored: boolean
  /** The change of hue, in degrees. */
  hue: number
  saturation: number
  brightness: number
}

/** The works from which studies are made: the first twelve of each kind. */
export const models: readonly Work[] = works.filter(({ id }) => Number(/\d+$/.exec(id)) <= 12)

const titles: ((title: string) => string)[] = [
  (title) => `Study for “${title}”`,
  (title) => `${title} (Second Version)`,
  (title) => `Detail of “${title}”`,
  (title) => `After “${title}”`,
  (title) => `${title}, Sketch`,
]

/** Makes a study. The same number always gives the same one. */
export function studyOf(painting: Work, number: number): Study {
  const id = `${painting.id}-study-${number}`
  const random = new Random(id)
  const size = sizeNumber(random.whole(0, 999))
  // The part is somewhat smaller than the largest one with these proportions.
  const ratio = size.width / size.height / (painting.width / painting.height)
  const share = random.between(0.62, 0.95)
  const width = Math.min(1, ratio) * share
  const height = Math.min(1, 1 / ratio) * share
  return {
    ...painting,
    ...size,
    id,
    title: random.pick(titles)(painting.title),
    painting,
    part: { left: random.between(0, 1 - width), top: random.between(0, 1 - height), width, height },
    isMirrored: random.chance(0.5),
    hue: random.chance(0.12) ? random.whole(60, 300) : random.whole(-28, 28),
    saturation: random.between(0.45, 1.3),
    brightness: random.between(0.82, 1.12),
  }
}

export const isStudy = (work: Work): work is Study => 'painting' in work

/** A painted work, or a study of one. */
export function findPicture(id: string): Work | undefined {
  const [, painted = id, number] = /^(.+)-study-(\d+)$/.exec(id) ?? []
  const work = findWork(painted)
  return work && number ? studyOf(work, Number(number)) : work
}

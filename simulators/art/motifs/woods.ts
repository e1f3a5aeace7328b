/*
 * Places the trunks once, then decides for a point whether it shows leaves, a trunk, the ground or
 * the light between the trees, in that order. `foliageAt` and `trunkAt` serve both colour and
 * stroke direction, so dabs and upright strokes fall where leaves and bark are. Distance is
 * expressed by `near`, which sets a trunk's width, foot, contrast and place in the order.
 */
import type { Motif } from '../paintMotif'
import { gradientColour, clampBetween0And1, lightenOrDarken, mix, parseColours, smoothstep } from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const months = [
  {
    leaves: parseColours('#5a3a1e', '#b5651d', '#e9a23b', '#f6d673'),
    ground: parseColours('#6b4423', '#c9853a'),
    bark: '#ece6da',
  },
  {
    leaves: parseColours('#1f3a2a', '#4c7a3f', '#94b25a', '#d9e09a'),
    ground: parseColours('#33502b', '#8aa653'),
    bark: '#d9d3c0',
  },
  {
    leaves: parseColours('#27405a', '#5d8199', '#a9c3cc', '#eef3ef'),
    ground: parseColours('#a9bccb', '#f4f5f0'),
    bark: '#5a4f4c',
  },
  {
    leaves: parseColours('#4a1f2b', '#98323a', '#d9683f', '#f2b366'),
    ground: parseColours('#4f2a26', '#a8563a'),
    bark: '#e6dccd',
  },
  {
    leaves: parseColours('#3a4a5f', '#7f8fb5', '#c9b7d6', '#f4e3e6'),
    ground: parseColours('#5b7050', '#a9bd85'),
    bark: '#6d5a52',
  },
]

/** Tree trunks with light between them, and leaves as dabs of paint. */
export function woodMotif(random: Random, aspect: number): Motif {
  const noise = createNoiseFunction(random)
  const month = random.pick(months)
  const bark = parseColours(month.bark)[0]!
  const trunks = Array.from({ length: Math.ceil(aspect * random.between(6, 10)) }, () => {
    // The power favours distant trunks: a draw of 0.5 becomes 0.35. The sort that follows puts
    // near trunks first, as `trunkAt` returns the first hit.
    const near = random.next() ** 1.5
    return {
      x: random.next() * aspect,
      width: 0.007 + near * 0.026,
      foot: 0.68 + near * 0.27,
      lean: random.between(-0.05, 0.05),
      near,
    }
  }).sort((a, b) => b.near - a.near)
  const trunkAt = (x: number, y: number) => {
    for (const trunk of trunks) {
      // The lean is 0 at the bottom of the picture and full at the top. `trunk.x` in the noise
      // lets trunks bend differently.
      const sway = (noise(y * 2.4, trunk.x * 50) - 0.5) * 0.024 + (1 - y) * trunk.lean
      // From -1 to 1 across the trunk, which tapers from 1.05 of its width at the bottom to 0.75
      // at the top.
      const across = (x - trunk.x - sway) / (trunk.width * (0.75 + y * 0.3))
      if (y < trunk.foot && Math.abs(across) < 1) return { trunk, across }
    }
    return null
  }
  // Subtracts more further down, up to 0.34, so the leaves thin out below the crown. The limit of
  // 0.5 must be the same in `directionAt` and `colourAt`, or strokes and colours would disagree.
  const foliageAt = (x: number, y: number) =>
    layeredNoiseAt(noise, x * 7 + 20, y * 7, 4) - smoothstep(0.1, 0.75, y) * 0.34 + 0.06
  return {
    finish: 'brushed',
    brush: 0.72,
    strokeLength: 1.9,
    directionAt: (x, y) => (foliageAt(x, y) > 0.5 ? noise(x * 20, y * 20) * 6 : trunkAt(x, y) ? 1.5 : 0.15),
    colourAt(x, y) {
      const leaf = foliageAt(x, y)
      const speckle = noise(x * 90, y * 90)
      if (leaf > 0.5)
        return gradientColour(month.leaves, clampBetween0And1((leaf - 0.5) * 2.1 + speckle * 0.62))
      const hit = trunkAt(x, y)
      if (hit) {
        // The noise changes much faster along `y` than along `x`, which gives short horizontal
        // marks on the bark.
        const mark = smoothstep(0.66, 0.72, noise(hit.trunk.x * 70 + x * 9, y * 60)) * 0.62
        const colour = lightenOrDarken(bark, 0.08 - hit.across * 0.3 - mark)
        // The farthest trunks keep 35% of their own colour and the nearest all of it.
        return mix(gradientColour(month.leaves, 0.55), colour, 0.35 + hit.trunk.near * 0.65)
      }
      // The second coordinate is fixed, so the ground's edge depends on `x` alone and forms one
      // uneven line.
      const ground = 0.7 + (layeredNoiseAt(noise, x * 2, 3, 2) - 0.5) * 0.08
      if (y > ground) {
        const light = layeredNoiseAt(noise, x * 3, y * 15, 3)
        return lightenOrDarken(
          gradientColour(month.ground, clampBetween0And1((light - 0.3) * 1.9)),
          (speckle - 0.5) * 0.24,
        )
      }
      const depth = layeredNoiseAt(noise, x * 3.2 + 9, y * 3.2, 3)
      return lightenOrDarken(
        gradientColour(month.leaves, 0.18 + depth * 0.95),
        smoothstep(0.2, 0.72, y) * 0.22,
      )
    },
  }
}

/*
 * Arranges the blooms once, then answers colour and stroke direction for a point by testing what
 * lies in front: blooms, then vase, leaves, wall and table. `colourAt` and `directionAt` share
 * `bloomAt`, so the strokes follow the same petals that give the colour. The order of the tests
 * replaces any drawing in layers, so moving one changes what hides what.
 */
import type { Motif } from '../paintMotif'
import { clampBetween0And1, lightenOrDarken, mix, parseColours, smoothstep, type Colour } from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const bunches = [
  {
    ground: '#26303a',
    vase: '#8aa0a0',
    blooms: parseColours('#e8a0a0', '#f4d9cf', '#c94f5a', '#f7efe2', '#e7b25a'),
  },
  { ground: '#c9bfa6', vase: '#3f5f7f', blooms: parseColours('#f3c43d', '#e98a2e', '#fbf3dc', '#d9573a') },
  { ground: '#8fa5a0', vase: '#f0e6d2', blooms: parseColours('#f6f1e6', '#e6d3ea', '#a98ac0', '#6f6bab') },
  { ground: '#4a2f33', vase: '#c7a06a', blooms: parseColours('#f0c7b4', '#e2735d', '#fbe9d4', '#b13a4b') },
  { ground: '#dfd6c8', vase: '#9a5b45', blooms: parseColours('#7f9fc9', '#f7f4ea', '#4a69a5', '#e9c5c9') },
]

interface Bloom {
  x: number
  y: number
  size: number
  petals: number
  turn: number
  colour: Colour
  heart: Colour
}

/** A bunch of flowers in a plain vase. */
export function flowersMotif(random: Random, aspect: number): Motif {
  const noise = createNoiseFunction(random)
  const bunch = random.pick(bunches)
  const ground = parseColours(bunch.ground)[0]!
  const vase = parseColours(bunch.vase)[0]!
  const green = random.pick(parseColours('#4f6b3c', '#5f7f5a', '#3c5a45', '#7d8a4a'))
  const middle = aspect / 2
  const table = 0.84
  const reach = Math.min(0.33, aspect * 0.4)
  const blooms: Bloom[] = []
  const count = random.integer(11, 19)
  for (let bloom = 0; bloom < count; bloom++) {
    // The flowers are arranged like the seeds of a sunflower, so that they are evenly spread.
    const angle = bloom * 2.39996 + random.between(-0.3, 0.3)
    // The square root gives each bloom about the same area. Without it they would crowd in the
    // middle. With 16 blooms, the first is at 0.16 of the reach and the last at 0.98.
    const out = Math.sqrt((bloom + 0.4) / count)
    blooms.push({
      x: middle + Math.cos(angle) * out * reach * 1.08,
      y: 0.36 + Math.sin(angle) * out * reach * 0.82,
      size: random.between(0.062, 0.098) * (1.1 - out * 0.3),
      petals: random.integer(5, 11),
      turn: random.next() * 6,
      colour: random.pick(bunch.blooms),
      heart: random.pick(parseColours('#5a3b22', '#e0a92e', '#7a2f35', '#e9dfa8')),
    })
  }
  // `bloomAt` returns the first hit, so this order puts small blooms in front of large ones, which
  // would otherwise hide them.
  blooms.sort((a, b) => a.size - b.size)
  const bloomAt = (x: number, y: number) => {
    for (const bloom of blooms) {
      const angle = Math.atan2(y - bloom.y, x - bloom.x)
      const distance = Math.hypot(x - bloom.x, (y - bloom.y) * 1.1) / bloom.size
      // The absolute cosine repeats after half a turn, so halving the product gives as many lobes
      // as `petals`. The outline then runs from 0.74 of the size between petals to 1 at their
      // tips.
      const petal = Math.abs(Math.cos(((angle + bloom.turn) * bloom.petals) / 2))
      if (distance < 0.74 + 0.26 * petal) return { bloom, angle, distance, petal }
    }
    return null
  }
  const vaseWidth = (y: number) => {
    // 0 at the foot (y = 0.88) and 1 at the rim (y = 0.61). Outside this range the width is 0,
    // which `colourAt` takes as no vase.
    const up = (table + 0.04 - y) / 0.27
    return up < 0 || up > 1
      ? 0
      : 0.055 + 0.05 * Math.sin(Math.PI * clampBetween0And1(up * 0.9 + 0.05)) + (up > 0.94 ? 0.01 : 0)
  }
  return {
    finish: 'brushed',
    brush: 0.75,
    strokeLength: 2.3,
    directionAt(x, y) {
      const hit = bloomAt(x, y)
      return hit ? hit.angle : y > table ? 0 : 0.8 + noise(x * 4, y * 4) * 1.6
    },
    colourAt(x, y) {
      const hit = bloomAt(x, y)
      if (hit) {
        const { bloom, distance, petal, angle } = hit
        if (distance < 0.24) return lightenOrDarken(bloom.heart, (0.5 - distance * 2) * 0.3)
        const lit = -Math.cos(angle - 0.8) * 0.16 - (1 - petal) * 0.3 + (distance - 0.6) * 0.25
        return lightenOrDarken(bloom.colour, lit)
      }
      const half = vaseWidth(y)
      if (half && Math.abs(x - middle) < half) {
        const turn = (x - middle) / half
        return lightenOrDarken(vase, 0.16 - turn * 0.34 + Math.exp(-((turn + 0.5) ** 2) * 40) * 0.35)
      }
      const bush = Math.hypot((x - middle) / (reach * 1.3), (y - 0.38) / (reach * 1.05))
      const leaf = layeredNoiseAt(noise, x * 13, y * 13, 3)
      // The threshold rises away from the middle of the bunch, from 0.24 to 0.56 where `bush` is
      // 1, so the leaves thin out into a ragged edge. Below y = 0.7 another 0.4 keeps most of them
      // off the table.
      if (leaf > 0.24 + bush ** 3 * 0.32 + smoothstep(0.55, 0.7, y) * 0.4)
        return lightenOrDarken(green, (leaf - 0.55) * 1.5)
      const wear = (layeredNoiseAt(noise, x * 2.4, y * 2.4, 4) - 0.5) * 0.4
      if (y < table) return lightenOrDarken(ground, wear + 0.12 * (1 - x / aspect))
      // A flat, soft shadow on the table, centred 0.12 to the right of the vase.
      const shade = Math.exp(-(((x - middle - 0.12) / 0.2) ** 2) - ((y - table - 0.05) / 0.03) ** 2)
      return mix(lightenOrDarken(ground, wear * 0.6 + 0.22), [20, 18, 24], shade * 0.5)
    },
  }
}

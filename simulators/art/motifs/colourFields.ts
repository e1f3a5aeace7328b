/*
 * Picks a palette and a stack of bands once, then returns a motif that computes each point from
 * those fixed choices, so a point gets the same colour whenever it is asked for. `colourAt` starts
 * with the ground and mixes the fields over it. The same two noise values tint ground and paint.
 */
import type { Motif } from '../paintMotif'
import { lightenOrDarken, mix, parseColours, smoothstep } from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const chords = [
  parseColours('#7c1f1a', '#c8371f', '#e57a2b', '#401016'),
  parseColours('#1e2a4a', '#31558c', '#0e1428', '#7f93b0'),
  parseColours('#e9b73c', '#f2d58a', '#d9742a', '#f6ead0'),
  parseColours('#2c4a3f', '#7d9a77', '#d9cfa9', '#16261f'),
  parseColours('#b9a7b8', '#e6cfcb', '#6b4a66', '#f2e7dd'),
  parseColours('#20181c', '#4d2c34', '#8c4c40', '#b98a6a'),
]

/** Two or three fields of colour, one above the other. */
export function colourFieldMotif(random: Random, aspect: number): Motif {
  const noise = createNoiseFunction(random)
  // The first shuffled colour becomes the ground. Three are left, enough for three fields without
  // a repeat.
  const [ground, ...colours] = random.shuffled(random.pick(chords))
  const count = random.integer(2, 3)
  const shares = Array.from({ length: count }, () => random.between(0.6, 1.7))
  const total = shares.reduce((sum, share) => sum + share, 0)
  const margin = random.between(0.05, 0.085)
  let top = margin
  const fields = shares.map((share, index) => {
    // The heights fill the space between the margins: a margin of 0.05 and shares of 1 and 1.5
    // give 0.36 and 0.54.
    const height = ((1 - margin * 2) * share) / total
    const field = { top: top + 0.012, bottom: top + height - 0.012, colour: colours[index % colours.length]! }
    top += height
    return field
  })
  return {
    finish: 'printed',
    colourAt(x, y) {
      const veil = layeredNoiseAt(noise, x * 2.2, y * 2.2, 5)
      const scrub = layeredNoiseAt(noise, x * 16 + 50, y * 30, 3)
      let colour = lightenOrDarken(ground!, (veil - 0.5) * 0.24 + (scrub - 0.5) * 0.08)
      const sway = (layeredNoiseAt(noise, x * 5, y * 5, 4) - 0.5) * 0.05
      for (const field of fields) {
        // Distance to the nearest side of the field, negative outside it.
        const inside = Math.min(
          x - margin,
          aspect - margin - x,
          y - field.top + margin * 0.1,
          field.bottom - y + margin * 0.1,
        )
        const cover = smoothstep(-0.008, 0.05, inside + sway)
        if (cover === 0) continue
        const paint = lightenOrDarken(field.colour, (veil - 0.5) * 0.6 + (scrub - 0.5) * 0.07)
        colour = mix(colour, paint, cover * (0.88 + (veil - 0.5) * 0.35 + (scrub - 0.5) * 0.12))
      }
      return colour
    },
  }
}

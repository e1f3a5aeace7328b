/*
 * Fixes the season, sun and ridge shapes once, then finds the colour of a point by looking for the
 * nearest ridge that covers it, with the sky as the fallback. The crest heights depend on `x`
 * alone, so they are kept between calls for the current column. That suits a painter that goes
 * down one column before it moves to the next.
 */
import type { Motif } from '../paintMotif'
import { gradientColour, clampBetween0And1, lightenOrDarken, mix, parseColours, smoothstep } from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const seasons = [
  {
    sky: parseColours('#f2e3c6', '#f0b48a'),
    ridges: parseColours('#d9a58b', '#8f6d78', '#4d4a66', '#20263f'),
    sun: '#fff3d6',
  },
  {
    sky: parseColours('#cfe0dd', '#f4ead2'),
    ridges: parseColours('#b9cfc6', '#7ea393', '#3f6f63', '#17382f'),
    sun: '#fdf8e4',
  },
  {
    sky: parseColours('#22304f', '#6f86a6'),
    ridges: parseColours('#6b82a0', '#46597a', '#27355a', '#0e1730'),
    sun: '#f4efdc',
  },
  {
    sky: parseColours('#f6dfb4', '#f5c27a'),
    ridges: parseColours('#e6b566', '#c07a3e', '#7d4630', '#38222a'),
    sun: '#fff6dd',
  },
  {
    sky: parseColours('#e9e4da', '#d3cdd0'),
    ridges: parseColours('#c4bfc6', '#93909f', '#5e5f74', '#2e3147'),
    sun: '#ffffff',
  },
  {
    sky: parseColours('#a9c7d9', '#f7e7d0'),
    ridges: parseColours('#a7bcae', '#8a9f5f', '#5d7a3c', '#2d4526'),
    sun: '#fff7e0',
  },
]

/** Several ridges that get paler with the distance, and mist between them. */
export function hillsMotif(random: Random, aspect: number): Motif {
  const noise = createNoiseFunction(random)
  const season = random.pick(seasons)
  const count = random.integer(5, 8)
  const top = random.between(0.28, 0.45)
  const rough = random.between(0.8, 1.9)
  const sunX = aspect * random.between(0.18, 0.82)
  const sunY = top * random.between(0.35, 0.8)
  const sunSize = random.between(0.035, 0.075)
  const sun = parseColours(season.sun)[0]!
  // The height of a crest, where a larger `y` is lower in the picture. With `top` at 0.3, the base
  // line goes from 0.3 for the farthest ridge to 0.92 for the nearest. Multiples of `ridge` move
  // each one to another part of the noise, so that they don't share a shape.
  const ridgeAt = (ridge: number, x: number) => {
    const near = ridge / (count - 1)
    const height = layeredNoiseAt(noise, x * (rough + (1 - near) * 1.4) + ridge * 31.7, ridge * 5.3, 5) - 0.5
    return top + near * (0.92 - top) + height * (0.34 - near * 0.12)
  }
  // NaN equals nothing, not even itself, so the first call always fills `edges`.
  let column = Number.NaN
  let edges: number[] = []
  return {
    finish: 'printed',
    colourAt(x, y) {
      if (x !== column) {
        column = x
        edges = Array.from({ length: count }, (_, ridge) => ridgeAt(ridge, x))
      }
      // Goes from the nearest ridge to the farthest, because the first one that reaches the point
      // hides those behind it.
      for (let ridge = count - 1; ridge >= 0; ridge--) {
        const edge = edges[ridge] ?? 1
        if (y < edge) continue
        const near = ridge / (count - 1)
        // Mist is absent at the crest and full 0.24 below it, so a ridge is palest just above the
        // one in front. Its strength falls from 0.62 for the farthest to 0.17 for the nearest.
        const mist = smoothstep(0, 0.24, y - edge)
        const colour = gradientColour(season.ridges, near)
        const trees = near > 0.55 ? (layeredNoiseAt(noise, x * 60, y * 34, 2) - 0.5) * 0.16 : 0
        return mix(
          lightenOrDarken(colour, trees),
          gradientColour(season.sky, 0.8),
          mist * (0.62 - near * 0.45),
        )
      }
      const distance = Math.hypot(x - sunX, y - sunY)
      const air = mix(
        gradientColour(season.sky, clampBetween0And1(y / 0.6)),
        sun,
        Math.exp(-distance * 7) * 0.55,
      )
      return mix(sun, air, smoothstep(sunSize - 0.0012, sunSize + 0.0012, distance))
    },
  }
}

/*
 * Chooses light, sun and boats once, then computes sky, water or boat for a point. `sailAt` is
 * asked first by `colourAt`, so boats cover both sky and sea, and `directionAt` uses it too, so
 * that their strokes differ from those of the water. The sun's position ties the halves together:
 * it places the glow above the horizon and the reflected path below it.
 */
import type { Motif } from '../paintMotif'
import {
  gradientColour,
  clampBetween0And1,
  lightenOrDarken,
  mix,
  parseColours,
  smoothstep,
  type Colour,
} from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const lights = [
  {
    sky: parseColours('#587ba6', '#a9c4d6', '#f6dcb6'),
    sea: parseColours('#8fb0b6', '#2f6b80', '#123c54'),
    sun: '#fff2cf',
  },
  {
    sky: parseColours('#3a2f5b', '#b3566a', '#f9a65a'),
    sea: parseColours('#d98a62', '#5c4569', '#1e2143'),
    sun: '#ffe1a1',
  },
  {
    sky: parseColours('#8fb3c4', '#cfe0df', '#f7f1e1'),
    sea: parseColours('#b9d6d0', '#4f9a9b', '#1d6271'),
    sun: '#fffdf2',
  },
  {
    sky: parseColours('#10192f', '#2b4266', '#7890a1'),
    sea: parseColours('#5f7a8e', '#1f3552', '#0a1428'),
    sun: '#f3efda',
  },
  {
    sky: parseColours('#b7a3ad', '#e9c7b8', '#fae8cd'),
    sea: parseColours('#e0bfae', '#8c8ba3', '#4a5c7c'),
    sun: '#fff8e6',
  },
]

interface Wishes {
  leastSails?: number
  light?: 'dusk' | 'night'
}

/**
 * Refers to `lights` by position, so reordering that list changes what these names give.
 */
const wishedLights = { dusk: lights[1]!, night: lights[3]! }

/** Open water with reflected light, and sometimes sailing boats. */
export function seaMotif(
  random: Random,
  aspect: number,
  { leastSails = 0, light: wished }: Wishes = {},
): Motif {
  const noise = createNoiseFunction(random)
  // Picked even if a light is wished for, so that a wish doesn't shift the random numbers used for
  // the rest of the scene.
  const usual = random.pick(lights)
  const light = wished ? wishedLights[wished] : usual
  const horizon = random.between(0.34, 0.56)
  const sun = parseColours(light.sun)[0]!
  const sunX = aspect * random.between(0.25, 0.75)
  const sunY = horizon * random.between(0.35, 0.85)
  // `leastSails` raises the drawn number but doesn't limit it: 2 turns a draw of 0 into 2 and
  // leaves 3 alone.
  const sails = Array.from({ length: Math.max(leastSails, random.integer(0, 3)) }, () => ({
    x: aspect * random.between(0.12, 0.88),
    foot: horizon + random.between(0.02, 0.12),
    height: random.between(0.1, 0.24),
    colour: random.pick(parseColours('#fbf3e0', '#e9dcc4', '#b5482f', '#efe6d8')),
  }))
  const sailAt = (x: number, y: number): Colour | null => {
    for (const { x: mast, foot, height, colour } of sails) {
      // `rise` and `out` are measured in boat heights, so one set of limits fits all sizes. The
      // large sail narrows towards the top: it is 0.46 wide at the foot, and 0.23 at half height.
      // Where boats overlap, the earlier one in the list wins.
      const rise = (foot - y) / height
      const out = (x - mast) / height
      if (rise > 0.06 && rise < 1 && out > -0.02 && out < 0.46 * (1 - rise)) return colour
      if (rise > 0.1 && rise < 0.8 && out < -0.04 && out > -0.3 * (0.8 - rise))
        return lightenOrDarken(colour, -0.12)
      if (rise > -0.05 && rise <= 0.05 && Math.abs(out - 0.05) < 0.36 - rise) return [52, 40, 44]
    }
    return null
  }
  return {
    finish: 'brushed',
    strokeLength: 4.2,
    brush: 0.8,
    // Near the sun, a quarter turn added to the direction from its centre makes the strokes circle
    // it.
    directionAt: (x, y) =>
      Math.hypot(x - sunX, y - sunY) < 0.05
        ? Math.atan2(y - sunY, x - sunX) + Math.PI / 2
        : sailAt(x, y)
          ? -1.3
          : y > horizon
            ? (noise(x * 5, y * 14) - 0.5) * 0.5
            : (noise(x * 2, y * 3) - 0.5) * 1.2,
    colourAt(x, y) {
      const sail = sailAt(x, y)
      if (sail) return sail
      if (y < horizon) {
        const cloud = smoothstep(0.52, 0.7, layeredNoiseAt(noise, x * 2, y * 9, 4))
        const glow = Math.exp(-Math.hypot(x - sunX, (y - sunY) * 1.2) * 4.5)
        const disc = 1 - smoothstep(0.028, 0.036, Math.hypot(x - sunX, y - sunY))
        const air = mix(gradientColour(light.sky, y / horizon), sun, glow * 0.7)
        // The disc is mixed in last, so clouds don't cover the sun.
        return mix(mix(air, lightenOrDarken(gradientColour(light.sky, 0.2), 0.25), cloud * 0.5), sun, disc)
      }
      const depth = (y - horizon) / (1 - horizon)
      // Dividing by the depth makes waves small and dense at the horizon and broad near the
      // viewer: the factor for `x` falls from about 23 to about 3.
      const wave = layeredNoiseAt(
        noise,
        (x - sunX) * (5 / (0.15 + depth)) * 0.7,
        30 / (0.12 + depth) ** 0.8,
        3,
      )
      const water = lightenOrDarken(gradientColour(light.sea, depth ** 0.7), (wave - 0.5) * 0.42)
      // The path of light widens from 0.05 at the horizon to 0.27 at the bottom. Sparkles come
      // from the same `wave` as the water's tone, so they lie on its lighter parts.
      const path = Math.exp(-(((x - sunX) / (0.05 + depth * 0.22)) ** 2))
      const sparkle = smoothstep(0.48 + depth * 0.08, 0.62 + depth * 0.08, wave)
      return mix(water, sun, clampBetween0And1(path * sparkle * 0.95 + path * 0.12))
    },
  }
}

/*
 * Sets weather, horizon and sun once, then paints land below the horizon and clouds over a sky
 * gradient above it. One noise field, `density`, decides both where clouds are and how they are
 * lit, by comparing two of its points. The glow around the sun is shared by sky, clouds and land,
 * which keeps the light consistent.
 */
import type { Motif } from '../paintMotif'
import { gradientColour, lightenOrDarken, mix, parseColours, smoothstep } from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const weathers = [
  {
    sky: parseColours('#2f4a7a', '#6f8fb8', '#c9cfd2', '#f3d9b1'),
    cloud: parseColours('#7c86a3', '#fbe9cf'),
    land: '#3d4a35',
  },
  {
    sky: parseColours('#1d2a55', '#5a4a7e', '#c9686a', '#f7b267'),
    cloud: parseColours('#4b3a66', '#f79d65'),
    land: '#241f33',
  },
  {
    sky: parseColours('#3f77ad', '#7fb0d3', '#bcd9e4', '#eef0e2'),
    cloud: parseColours('#9fb0c2', '#fffaf0'),
    land: '#6c7f3f',
  },
  {
    sky: parseColours('#39424e', '#66727c', '#9aa4a3', '#d8d3bf'),
    cloud: parseColours('#424a55', '#c9c8bb'),
    land: '#4a4c33',
  },
  {
    sky: parseColours('#6a86a8', '#b7b6c4', '#ecc9c1', '#fbe3c0'),
    cloud: parseColours('#a793ab', '#fff0dc'),
    land: '#75725a',
  },
  {
    sky: parseColours('#0f1c3a', '#1f3b66', '#3f6c8f', '#9fb9b4'),
    cloud: parseColours('#1b2c4f', '#9db4bf'),
    land: '#101a24',
  },
]

/** High clouds over a narrow strip of land. */
export function skyMotif(random: Random, aspect: number): Motif {
  const noise = createNoiseFunction(random)
  const weather = random.pick(weathers)
  // The order in `weathers` matters here: the dark cloud colour comes first, the bright one
  // second. The bright one also serves as the sun's glow.
  const [shade, light] = weather.cloud as [(typeof weather.cloud)[0], (typeof weather.cloud)[0]]
  const land = parseColours(weather.land)[0]!
  const horizon = random.between(0.74, 0.88)
  const amount = random.between(0.42, 0.54)
  const sunX = aspect * random.between(0.2, 0.8)
  const sunY = horizon - random.between(0.02, 0.3)
  const density = (x: number, y: number) => {
    // The layers of cloud get closer together towards the horizon.
    const depth = 0.25 + (horizon - y) * 1.5
    // `depth` must stay above 0. It is 0.25 at the horizon and grows upwards, and both calls in
    // `colourAt` stay at or above the horizon. Horizontal detail is thus scaled by 6.4 at the
    // horizon, but by about 1.1 at the top if the horizon is at 0.8.
    return layeredNoiseAt(noise, (x - sunX) * (1.6 / depth) + 40, 3.4 / depth + y * 3, 5)
  }
  return {
    finish: 'brushed',
    strokeLength: 3.4,
    directionAt: (x, y) => (y > horizon ? 0 : (layeredNoiseAt(noise, x * 1.5, y * 2, 2) - 0.5) * 1.6),
    colourAt(x, y) {
      const glow = Math.exp(-((x - sunX) ** 2 + ((y - sunY) * 1.6) ** 2) * 9)
      if (y > horizon) {
        const depth = (y - horizon) / (1 - horizon)
        const fields = layeredNoiseAt(noise, x * 3, depth * 9 + 70, 3)
        // Haze in a sky colour covers 0.35 of the land at the horizon and fades to nothing at the
        // bottom, apart from the glow.
        return mix(
          lightenOrDarken(land, 0.32 - depth * 0.3 + (fields - 0.5) * 0.7),
          gradientColour(weather.sky, 0.9),
          0.35 * (1 - depth) + glow * 0.2,
        )
      }
      const air = mix(gradientColour(weather.sky, (y / horizon) ** 1.3), light, glow * 0.75)
      const here = density(x, y)
      const cover = smoothstep(amount, amount + 0.13, here)
      // Clouds are bright on the side towards the sun, and darker where other clouds shade them.
      const lit = smoothstep(-0.08, 0.1, here - density(x + (sunX - x) * 0.08, y + (sunY - y) * 0.12 - 0.02))
      return mix(air, mix(shade, light, lit * 0.85 + glow * 0.4), cover * 0.94)
    },
  }
}

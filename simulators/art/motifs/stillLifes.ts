/*
 * Places vessels and fruit once, as a list sorted from front to back, and then looks up what is at
 * a point. `thingAt` returns the front thing with the position inside it, from which `colourAt`
 * works out the light and `directionAt` the stroke. Points without a thing become table or wall,
 * and `shadowAt` darkens the table there.
 */
import type { Motif } from '../paintMotif'
import { clampBetween0And1, lightenOrDarken, mix, parseColours, smoothstep, type Colour } from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const rooms = [
  {
    wall: '#b9ab94',
    table: '#8b7355',
    things: parseColours('#e8dcc3', '#c7a27c', '#7f8f8a', '#a5553f', '#d9c9a3', '#5b6770'),
  },
  {
    wall: '#6f7f80',
    table: '#c9b79a',
    things: parseColours('#f1e8d6', '#d99a5b', '#40566b', '#b8c4b8', '#8c4a3c'),
  },
  {
    wall: '#3c3a44',
    table: '#6d4a38',
    things: parseColours('#d9b26a', '#b3452f', '#e9dfc9', '#51705c', '#8b93a6'),
  },
  {
    wall: '#d8cdb9',
    table: '#e9e0cf',
    things: parseColours('#b9c2bd', '#e3b8a0', '#f6f0e2', '#8a9aa5', '#cfa94f'),
  },
]
const fruit = parseColours('#d9792b', '#e3b23c', '#a8352c', '#8fa044', '#c65a3a')

/** Half the width of a thing at a height between 0 (foot) and 1 (top), as a fraction of `Thing.width`. */
type Outline = (height: number) => number

/**
 * Shapes for the vessels. The same index selects the height in `tallness`, so the two lists must
 * keep the same length and order.
 */
const outlines: Outline[] = [
  (h) => (h < 0.62 ? 0.3 - (h < 0.06 ? 0.02 : 0) : 0.3 - 0.21 * smoothstep(0.6, 0.76, h)),
  (h) => 0.17 + 0.21 * Math.sin(Math.PI * clampBetween0And1(h * 1.12)) ** 0.8 * (1 - h * 0.35),
  (h) => 0.24 + 0.05 * h,
  (h) =>
    0.12 + 0.28 * smoothstep(0, 0.45, h) - 0.3 * smoothstep(0.5, 0.86, h) + 0.07 * smoothstep(0.88, 1, h),
  (h) => 0.4 * Math.sqrt(clampBetween0And1(h * 1.25 + 0.08)),
]
const tallness = [2.5, 1.5, 1.1, 1.9, 0.6]

/**
 * `x` is the middle and `foot` the `y` of the lowest point before any curve is added, both in
 * picture heights. `round` marks fruit, which has no curved foot or bright lip and is shaded
 * differently.
 */
interface Thing {
  x: number
  foot: number
  height: number
  width: number
  outline: Outline
  colour: Colour
  round: boolean
}

/** Jugs, bottles and fruit on a table, lit from the left. */
export function stillLifeMotif(random: Random, aspect: number): Motif {
  const noise = createNoiseFunction(random)
  const room = random.pick(rooms)
  const wall = parseColours(room.wall)[0]!
  const table = parseColours(room.table)[0]!
  const edge = random.between(0.56, 0.66)
  const things: Thing[] = []
  const vessels = random.integer(3, aspect > 1.2 ? 6 : 4)
  const group = Math.min(aspect * 0.78, vessels * 0.27)
  // Doubled because there can be six vessels, while some rooms have five colours. A colour can
  // therefore occur twice.
  const colours = random.shuffled([...room.things, ...room.things])
  for (let vessel = 0; vessel < vessels; vessel++) {
    const kind = random.integer(0, outlines.length - 1)
    const size = random.between(0.2, 0.27)
    things.push({
      x: aspect / 2 + group * ((vessel + 0.5) / vessels - 0.5) + random.between(-0.02, 0.02),
      foot: random.between(edge + 0.04, edge + 0.17),
      height: size * (tallness[kind] ?? 1),
      width: size,
      outline: outlines[kind]!,
      colour: colours[vessel]!,
      round: false,
    })
  }
  // Fruit stands at least 0.18 below the table's edge and vessels at most 0.17, so fruit is always
  // in front.
  for (let piece = random.integer(1, 5); piece > 0; piece--) {
    const size = random.between(0.09, 0.12)
    things.push({
      x: aspect / 2 + group * random.between(-0.6, 0.6),
      foot: random.between(edge + 0.18, edge + 0.27),
      height: size,
      width: size,
      // A circle, as width and height are equal: half the width is 0.5 in the middle and 0 at both
      // ends. The clamp avoids the square root of a negative number.
      outline: (h) => Math.sqrt(clampBetween0And1(0.25 - (h - 0.5) ** 2)),
      colour: random.pick(fruit),
      round: true,
    })
  }
  // A lower foot is nearer to the viewer. `thingAt` stops at the first hit, so the nearest must
  // come first.
  things.sort((a, b) => b.foot - a.foot)

  const thingAt = (x: number, y: number): { thing: Thing; across: number; up: number } | null => {
    for (const thing of things) {
      const across = (x - thing.x) / thing.width
      // The viewer looks at the table slightly from above, so the lower edge of jugs and bottles is curved.
      const bulge = thing.round ? 0 : 0.028 * Math.sqrt(clampBetween0And1(1 - (across / 0.32) ** 2))
      // `up` is 0 at the foot and 1 at the top. The bulge shifts the whole height, so the upper
      // rim is curved like the foot.
      const up = (thing.foot + bulge - y) / thing.height
      if (up >= 0 && up <= 1 && Math.abs(across) < thing.outline(up)) return { thing, across, up }
    }
    return null
  }
  const shadowAt = (x: number, y: number) => {
    let shade = 0
    for (const { x: middle, foot, width, height } of things) {
      // The shadow falls to the right and grows with the height of the thing. For a width of 0.2
      // and a height of 0.3, it ends 0.35 from the middle.
      const along = (x - middle - width * 0.1) / (height * 0.9 + width * 0.3)
      const off = (y - foot + 0.006) / 0.045
      // Takes the strongest shadow, not the sum, so overlapping ones don't turn black.
      if (along > -0.3) shade = Math.max(shade, Math.exp(-off * off) * (1 - smoothstep(0.2, 1, along)))
    }
    return shade
  }
  return {
    finish: 'brushed',
    brush: 0.85,
    strokeLength: 2.6,
    directionAt(x, y) {
      const hit = thingAt(x, y)
      if (hit) return hit.thing.round ? Math.atan2(hit.up - 0.5, hit.across) + Math.PI / 2 : 1.45 + hit.across
      return y > edge ? 0.05 : 0.9 + noise(x * 3, y * 3)
    },
    colourAt(x, y) {
      const hit = thingAt(x, y)
      if (!hit) {
        const wear = (layeredNoiseAt(noise, x * 3, y * 3, 4) - 0.5) * 0.3
        if (y > edge) return lightenOrDarken(table, wear - shadowAt(x, y) * 0.55 + (1 - x / aspect) * 0.12)
        return lightenOrDarken(wall, wear + 0.16 * (1 - x / aspect) - 0.12 * (x / aspect))
      }
      const { thing, across, up } = hit
      const half = Math.max(thing.outline(up), 0.01)
      // From -1 at the left side to 1 at the right. For a vessel, `lit` thus falls from 0.62 to
      // -0.22.
      const turn = across / half
      const lit = thing.round ? 0.34 - turn * 0.32 + (up - 0.5) * 0.75 : 0.2 - turn * 0.42
      const gleam = Math.exp(-((turn + 0.45) ** 2) * 30 - (up - 0.66) ** 2 * 26) * 0.55
      const lip = !thing.round && up > 0.975 ? 0.3 : 0
      // Both slopes give 0 at 0.2, so there is no visible step between light and shade.
      const body = lightenOrDarken(thing.colour, lit > 0.2 ? (lit - 0.2) * 0.8 : (lit - 0.2) * 0.95)
      // The lowest 0.14 takes on some of the table's colour, up to about a tenth at the foot, like
      // reflected light.
      return mix(lightenOrDarken(body, gleam + lip), table, clampBetween0And1((0.14 - up) * 2) * 0.35)
    },
  }
}

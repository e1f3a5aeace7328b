import type { Motif } from '../paintMotif'
import { lightenOrDarken, mix, parseColours, smoothstep, type Colour } from '../colour'
import { layeredNoiseAt, createNoiseFunction, type Random } from '../random'

const inks = [
  parseColours('#f2e8d5', '#d1495b', '#edae49', '#00798c', '#30323d'),
  parseColours('#efe6dd', '#1f3a5f', '#7fa3c7', '#d7b98e', '#8c3b2e'),
  parseColours('#f5efe0', '#3d5a45', '#a4b494', '#d98f4e', '#22333b'),
  parseColours('#1f2433', '#e8c468', '#d97b5c', '#6b8f9c', '#f0e4cf'),
  parseColours('#ece5d8', '#b9a38f', '#7d6b62', '#c76b4a', '#3a3535'),
]

/**
 * The edge of a pattern's shape that is nearest to a given point, and the colours on both sides of this edge.
 * `distance` is the distance from the edge to the point, as a fraction of a tile. It is negative if the point is inside
 * the shape.
 */
interface Edge {
  distance: number
  inside: Colour
  outside: Colour
}

/**
 * Draws the shape in one tile of a pattern. `u` and `v` are the position of a point in the tile, from 0 to 1. `draw`
 * returns a random number for the tile, always the same for the same `salt`. `ink` chooses a colour by such a number.
 */
type Tile = (u: number, v: number, draw: (salt: number) => number, ink: (draw: number) => Colour) => Edge

const quarters: Tile = (u, v, draw, ink) => {
  const corner = Math.floor(draw(1) * 4)
  const radius = draw(4) > 0.5 ? 1 : 0.62
  return {
    distance: Math.hypot(corner & 1 ? 1 - u : u, corner & 2 ? 1 - v : v) - radius,
    inside: ink(draw(2)),
    outside: ink(draw(3)),
  }
}
const triangles: Tile = (u, v, draw, ink) => ({
  distance: (draw(1) > 0.5 ? u - v : u + v - 1) * 0.7,
  inside: ink(draw(2)),
  outside: ink(draw(3)),
})
const leaves: Tile = (u, v, draw, ink) => {
  const across = draw(1) > 0.5 ? u : 1 - u
  return {
    distance: Math.max(Math.hypot(across, v - 1), Math.hypot(across - 1, v)) - 1,
    inside: ink(draw(2)),
    outside: ink(draw(3)),
  }
}
const discs: Tile = (u, v, draw, ink) => ({
  distance: Math.hypot(u - 0.5, v - 0.5) - (draw(1) > 0.4 ? 0.42 : 0.24),
  inside: ink(draw(2)),
  outside: ink(draw(3)),
})

/** A geometric pattern, like printed cloth or a tiled wall. */
export function patternMotif(random: Random, aspect: number): Motif {
  const noise = createNoiseFunction(random)
  const colours = random.shuffled(random.pick(inks))
  const rows = random.integer(4, 8)
  const tiles = random.chance(0.4)
    ? [quarters, triangles, leaves, discs]
    : [random.pick([quarters, leaves, triangles])]
  const salt = random.integer(0, 9999)
  const offset = ((Math.ceil(aspect * rows) - aspect * rows) / 2) % 1
  const ink = (draw: number): Colour => colours[Math.floor(draw * colours.length)]!
  return {
    finish: 'printed',
    colourAt(x, y) {
      const column = Math.floor(x * rows + offset)
      const row = Math.floor(y * rows)
      const draw = (which: number) => randomNumberForTile(column, row, which + salt)
      const tile = tiles[Math.floor(draw(9) * tiles.length)]!
      const { distance, inside, outside } = tile(x * rows + offset - column, y * rows - row, draw, ink)
      // Makes the ink slightly uneven, as in a real print.
      const wear =
        (layeredNoiseAt(noise, x * 26, y * 26, 3) - 0.5) * 0.1 +
        (layeredNoiseAt(noise, x * 2, y * 2, 2) - 0.5) * 0.1
      return lightenOrDarken(mix(inside, outside, smoothstep(-0.006, 0.006, distance)), wear)
    },
  }
}

function randomNumberForTile(column: number, row: number, salt: number): number {
  let hash =
    Math.imul(column + 101, 374761393) ^ Math.imul(row + 11, 668265263) ^ Math.imul(salt + 7, 2246822519)
  hash = Math.imul(hash ^ (hash >>> 15), 3266489917)
  return ((hash ^ (hash >>> 16)) >>> 0) / 0x1_0000_0000
}

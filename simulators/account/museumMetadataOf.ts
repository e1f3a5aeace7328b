/*
 * Invents the facts that a museum would give about a work. Some follow from the work's medium,
 * kind and year, others are drawn from a generator seeded with the work's id, so the draws for one
 * work don't shift those for another.
 */
import { Random } from '../art/random'
import type { WorkKind, Work } from '../art/works'
import type { JsonObject } from './accountState'

const movements: Record<WorkKind, string> = {
  sky: 'Northern Light',
  hills: 'Valley School',
  sea: 'Coast Painters',
  'still life': 'New Quiet',
  flowers: 'Garden School',
  'colour field': 'Colour Field',
  pattern: 'Constructivism',
  wood: 'Forest Realism',
}

/**
 * Each limit belongs to the later period: 1870 is already "Fin de siècle".
 */
const periodOf = (year: number) =>
  year < 1870 ? 'Early 19th century' : year < 1915 ? 'Fin de siècle' : year < 1960 ? 'Modern' : 'Contemporary'

/**
 * The facts on a museum's label for a work. Leaves out some facts at random, because most real labels are incomplete.
 */
export function museumMetadataOf({ id, kind, medium, width, height, year, artist }: Work): JsonObject {
  const random = new Random(`label ${id}`)
  // Scales the longer side to between 18 and 140 cm. If 100 is drawn for 4000 × 3000 pixels, the
  // label says "75.0 × 100.0 cm", with the height first.
  const centimetres = random.between(18, 140) / Math.max(width, height)
  const side = (pixels: number) => (pixels * centimetres).toFixed(1)
  const all: JsonObject = {
    medium,
    dimensions: `${side(height)} × ${side(width)} cm`,
    museum_location: `Gallery ${random.integer(1, 48)}`,
    department: medium.startsWith('Oil') ? 'European Painting' : 'Prints and Drawings',
    art_movement: movements[kind],
    style: medium,
    period: periodOf(year),
    genre: kind,
    classification: medium.startsWith('Oil') || medium.startsWith('Acrylic') ? 'Painting' : 'Print',
    credit_line: `Gift of the friends of ${artist.name}, ${year + random.integer(20, 60)}`,
    accession_number: `${year + 60}.${random.integer(1, 900)}`,
    source_object_id: random.integer(10_000, 999_999),
  }
  // Each fact is dropped separately with a chance of 0.2, so a label can lack any of them.
  return Object.fromEntries(Object.entries(all).filter(() => !random.chance(0.2)))
}

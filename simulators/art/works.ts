/*
 * Builds the catalogue once, when the module loads, and finds works in it by id. `generateWorks`
 * combines the titles, artists and media of each kind with a seeded random generator, then gives
 * out sizes by position, and a few works written by hand follow. The constants must stay above
 * `works`, because building it reads them straight away. Adding or removing a random draw, a title
 * or an artist can change the works that come after it.
 */
import { Random } from './random'

export type WorkKind =
  'sky' | 'hills' | 'sea' | 'still life' | 'flowers' | 'colour field' | 'pattern' | 'wood'

export interface Artist {
  slug: string
  name: string
  /** Null if the year isn't known. */
  birthYear: number | null
  /**
   * If this is null, generated works can be dated up to 2024.
   */
  deathYear: number | null
  /**
   * The kinds for which `generateWorks` may pick this artist. Empty for artists who get no
   * generated works.
   */
  kinds: readonly WorkKind[]
}

export interface Work {
  /** For example "sea-07". */
  id: string
  /**
   * The id contains the same kind with a hyphen instead of the space, as in "still-life-03".
   */
  kind: WorkKind
  title: string
  artist: Artist
  year: number
  medium: string
  width: number
  height: number
  /** More words by which a search finds the work. */
  tags: readonly string[]
}

/**
 * The artists of generated works. Each kind needs at least one of them, and each of them needs a
 * birth year, from which the years of the works are worked out.
 */
export const artists: readonly Artist[] = [
  createArtist('Marit Oldervik', 1846, 1919, 'sky', 'sea'),
  createArtist('Teodor Valkanen', 1871, 1938, 'hills', 'wood'),
  createArtist('Clémence Aubrier', 1858, 1931, 'flowers', 'still life'),
  createArtist('Ignazio Morelanti', 1890, 1964, 'still life'),
  createArtist('Hana Kurosawe', 1832, 1897, 'hills', 'sea'),
  createArtist('Josef Brandtner', 1903, 1970, 'colour field'),
  createArtist('Ilse Vormann', 1898, 1981, 'pattern'),
  createArtist('Edwin Thackley', 1812, 1880, 'sky', 'wood'),
  createArtist('Lúcia Ferrandes', 1921, 2003, 'colour field', 'pattern'),
  createArtist('Annika Sjöholt', 1964, null, 'wood', 'flowers'),
  createArtist('Rafe Donnelgan', 1951, null, 'sea', 'hills', 'sky'),
]

/**
 * This artist and the next have no kinds and aren't in `artists`, so they get only the works that
 * are written by hand at the end of `works`.
 */
const anonymous = createArtist('Master of the Late Summer Bouquets and the Long Field', null, null)
const newcomer = createArtist('Wenna Hartigal', 1996, null)

/**
 * The artists that the account server lists. Some have only few works and the last has none, so that tests can open
 * artists' pages of different lengths.
 */
export const listedArtists: readonly Artist[] = [
  ...artists,
  anonymous,
  newcomer,
  createArtist('Osric Pellanwey', 1788, 1841),
]

function createArtist(
  name: string,
  birthYear: number | null,
  deathYear: number | null,
  ...kinds: WorkKind[]
): Artist {
  // NFD splits an accented letter into the letter and its mark, and the marks are then removed:
  // "Clémence Aubrier" becomes "clemence-aubrier". Letters that don't split this way, such as "ø",
  // would stay in the slug.
  const plain = name.normalize('NFD').replace(/\p{M}/gu, '')
  return { slug: plain.toLowerCase().replaceAll(' ', '-'), name, birthYear, deathYear, kinds }
}

interface Subject {
  medium: string
  tags: string[]
  /** Each title joins a text from the first list and one from the second, such as "Evening over" and "the Marsh". */
  titles: [readonly string[], readonly string[]]
}

const places = ['the Marsh', 'Hallin Bay', 'the Long Field', 'Ostermoor', 'the Salt Road', 'Vellin']
/**
 * Each kind has four first texts and six second ones, which makes 24 titles and so 24 works. The
 * works written by hand therefore continue at number 25, and a longer list here would produce ids
 * that clash with theirs.
 */
const subjects: Record<WorkKind, Subject> = {
  sky: {
    medium: 'Oil on canvas',
    tags: ['clouds', 'sunset', 'landscape', 'evening', 'light', 'nature'],
    titles: [['Evening over', 'High Clouds above', 'After the Rain,', 'First Light on'], places],
  },
  hills: {
    medium: 'Woodblock print',
    tags: ['mountains', 'mist', 'landscape', 'sunrise', 'nature', 'minimal'],
    titles: [
      ['Seven Ridges,', 'Mist in the Valleys,', 'The Pass at', 'Hills before'],
      ['Dawn', 'October', 'Snow', 'Noon', 'Harvest', 'Moonrise'],
    ],
  },
  sea: {
    medium: 'Oil on canvas',
    tags: ['ocean', 'water', 'boats', 'sunset', 'moon', 'coast', 'seascape', 'nature'],
    titles: [['Calm off', 'The Last Sail,', 'Moon Path near', 'Morning Tide at'], places],
  },
  'still life': {
    medium: 'Oil on board',
    tags: ['bottles', 'fruit', 'kitchen', 'table', 'interior'],
    titles: [
      ['Still Life with', 'Table and', 'Study of', 'Shelf with'],
      ['Jugs', 'Blue Bottle', 'Oranges', 'White Vessels', 'a Red Jar', 'Lemons'],
    ],
  },
  flowers: {
    medium: 'Oil on canvas',
    tags: ['bouquet', 'vase', 'garden', 'spring', 'floral', 'botanical'],
    titles: [
      ['Garden Flowers,', 'Bouquet for', 'Anemones,', 'Asters and Daisies,'],
      ['June', 'Marguerite', 'a Sunday', 'the Window', 'Late Summer', 'Ines'],
    ],
  },
  'colour field': {
    medium: 'Acrylic on canvas',
    tags: ['abstract', 'modern', 'minimal', 'color', 'calm'],
    titles: [
      ['Untitled', 'Field', 'Chamber', 'Interval'],
      ['(Ochre and Rust)', '(Night)', 'No. 4', 'No. 11', '(Two Blues)', 'No. 23'],
    ],
  },
  pattern: {
    medium: 'Screen print',
    tags: ['abstract', 'geometric', 'modern', 'tiles', 'bauhaus', 'graphic'],
    titles: [
      ['Tiles for', 'Quarter Turns,', 'Cloth for', 'Rhythm,'],
      ['a Stairwell', 'Red First', 'the Weaving Room', 'Opus 9', 'a Small Theatre', 'Opus 14'],
    ],
  },
  wood: {
    medium: 'Oil on linen',
    tags: ['forest', 'trees', 'birch', 'autumn', 'landscape', 'nature', 'leaves'],
    titles: [
      ['Birches,', 'Inside the Wood,', 'The Clearing,', 'Path through'],
      ['October', 'First Frost', 'May', 'Ketterwood', 'Evening', 'the Old Grove'],
    ],
  },
}

/**
 * There are 11 shapes and 13 resolutions. As these numbers share no factor, the same pair of
 * positions returns only after 143 sizes. Changing the length of either list changes nearly all
 * sizes.
 */
const shapes = [
  [3, 2],
  [16, 9],
  [2, 3],
  [4, 3],
  [1, 1],
  [3, 4],
  [16, 9],
  [3, 2],
  [9, 16],
  [5, 4],
  [2, 1],
] as const
const megapixels = [8.3, 24, 2, 12, 5, 1, 16, 3, 20, 6, 10, 1.5, 24]

/** All works in a fixed order. The order decides which source has which work, so new works must be added at the end. */
export const works: readonly Work[] = [
  ...generateWorks(new Random('catalogue')),
  createWork('flowers-25', anonymous, 'Bouquet with a Wasp', 1640, 3200, 4000),
  createWork('flowers-26', anonymous, 'Tulips at Night', 1640, 4000, 3000),
  createWork('still-life-25', anonymous, 'Table after the Feast', 1650, 4800, 2700),
  createWork('wood-25', newcomer, 'Birches, Half Remembered', 2023, 3840, 2160),
]

function createWork(
  id: string,
  painter: Artist,
  title: string,
  year: number,
  width: number,
  height: number,
): Work {
  // Turns "still-life-25" into "still life". The cast isn't checked, so an id must start with a
  // kind from `subjects`, or reading its medium below throws.
  const kind = id.replace(/-\d+$/, '').replace('-', ' ') as WorkKind
  const { medium, tags } = subjects[kind]
  return { id, kind, title, artist: painter, year, medium, width, height, tags }
}

function generateWorks(random: Random): Work[] {
  const all = (Object.keys(subjects) as WorkKind[]).flatMap((kind) => {
    const { titles, medium, tags } = subjects[kind]
    // Every first text is joined with every second one, so no title occurs twice within a kind.
    const pairs = titles[0].flatMap((first) => titles[1].map((second) => `${first} ${second}`))
    // Shuffled before numbering, so that neighbouring ids don't share the start of their titles in
    // list order.
    return random.shuffled(pairs).map((title, index): Omit<Work, 'width' | 'height'> => {
      const painter = random.pick(artists.filter((one) => one.kinds.includes(kind)))
      const born = painter.birthYear!
      // Works are dated from the artist's age of 22 up to 68, or until death or 2024 if that is
      // earlier. Hana Kurosawe (1832 to 1897) gets 1854 to 1897, and Annika Sjöholt (born 1964,
      // still without a year of death) gets 1986 to 2024.
      const last = Math.min(painter.deathYear ?? 2024, born + 68)
      return {
        id: `${kind.replace(' ', '-')}-${String(index + 1).padStart(2, '0')}`,
        kind,
        title,
        artist: painter,
        year: random.integer(born + 22, last),
        medium,
        tags,
      }
    })
  })
  // Mixes the kinds, which are still in blocks here. The size depends on the position after this
  // shuffle and not on the id.
  return random.shuffled(all).map((work, index) => ({ ...work, ...sizeForIndex(index) }))
}

/** A size for a work. Consecutive values of `index` give different proportions and resolutions. */
export function sizeForIndex(index: number): Pick<Work, 'width' | 'height'> {
  // The index must be a whole number from 0 up. Larger ones wrap around in both lists separately.
  const [across, down] = shapes[index % shapes.length]!
  // The side of one square unit of the shape, in pixels. Index 0 is 3 to 2 with 8.3 megapixels:
  // the unit is about 1176.15, which gives 3528 by 2352.
  const unit = Math.sqrt((megapixels[index % megapixels.length]! * 1e6) / (across * down))
  return { width: Math.round(across * unit), height: Math.round(down * unit) }
}

/**
 * Compares whole ids, so the id of a study or variation finds nothing here. Callers must take off
 * its ending first.
 */
export function findWork(id: string): Work | undefined {
  return works.find((work) => work.id === id)
}

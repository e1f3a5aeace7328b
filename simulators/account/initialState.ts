/*
 * Builds the state with which an account server starts. The given accounts become people with
 * optional sample collections and earlier paintings, and five invented community members follow
 * with published collections. All pictures come from the simulated catalogue, and their addresses
 * start with the given origin. The people are built through newPerson, which supplies the fields
 * that aren't set here.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { Random } from '../art/random'
import { artists, works, type Work } from '../art/works'
import { toCollectionImageRow } from './catalogueEntries'
import { sampleCollections } from './sampleCollections'
import {
  saltAndHashPassword,
  newCollection,
  newNumericId,
  newPerson,
  type AccountState,
  type Painting,
  type Person,
} from './accountState'

export interface InitialAccount {
  email: string
  /** Without a password, the person can sign in only with Google or Apple. */
  password?: string
  displayName?: string
  hasCollections?: boolean
  /** The number of paintings that the person ordered in earlier months. */
  earlierPaintings?: number
}

/** The state of a new server: the given accounts, and members of the community who have published collections. */
export function createInitialState(accounts: InitialAccount[], origin: string): AccountState {
  // Each call draws a new secret and new ids for the people, so two states made from the same
  // accounts differ.
  return {
    secret: randomBytes(24).toString('hex'),
    people: [...accounts.map((account) => toPerson(account, origin)), ...communityMembers(origin)],
    signIns: [],
    mails: [],
    pictures: {},
    heartbeats: [],
    reports: [],
    downloads: [],
  }
}

function toPerson(
  { email, password, displayName, hasCollections, earlierPaintings }: InitialAccount,
  origin: string,
): Person {
  // These details replace the defaults of newPerson, which also marks the email address as
  // confirmed. Only the salted hash of the password is kept. If earlierPaintings is 0 or missing,
  // aiArt stays undefined until aiArtOf creates it. Otherwise its count starts at 0, so the
  // earlier paintings don't use up this month's allowance.
  return newPerson(email, {
    displayName: displayName ?? null,
    password: password ? saltAndHashPassword(password) : null,
    providers: [password ? 'email' : 'google'],
    collections: hasCollections ? sampleCollections(origin) : [],
    ...(earlierPaintings && {
      aiArt: { paintings: createPaintings(earlierPaintings, origin), painted: { month: '', count: 0 } },
    }),
  })
}

/**
 * Creates the AI paintings that a person has ordered in earlier months. The paintings show works of the simulated
 * catalogue, cropped to the shape of a TV.
 */
const createPaintings = (count: number, origin: string): Painting[] =>
  works.slice(0, count).map(({ id, title, medium, width, height }, index) => {
    // A square work counts as landscape.
    const isUpright = height > width
    const picture = `${origin}/photo-${id}?fit=crop`
    // The first painting is 35 days old, the second 36.5 and the third 38. This keeps the list
    // sorted from the newest to the oldest, and since no month has more than 31 days, even the
    // newest belongs to an earlier month.
    return {
      id: `earlier-${id}`,
      url: `${picture}&w=${isUpright ? 2160 : 3840}&h=${isUpright ? 3840 : 2160}`,
      thumbUrl: `${picture}&w=${isUpright ? 360 : 640}&h=${isUpright ? 640 : 360}`,
      width: isUpright ? 2160 : 3840,
      height: isUpright ? 3840 : 2160,
      orientation: isUpright ? 'portrait' : 'landscape',
      mode: 'describe',
      prompt: title,
      styleLabel: medium,
      createdAt: new Date(Date.now() - (35 + index * 1.5) * 86_400_000).toISOString(),
    }
  })

/**
 * The position of a theme decides which members publish it, so inserting a theme in the middle
 * reassigns the ones after it. A work can fit several themes: a wide picture of the sea fits both
 * "Above the Sofa" and "Salt and Wind".
 */
const themes: [name: string, emoji: string, color: string, fits: (work: Work) => boolean][] = [
  ['Above the Sofa', '🛋️', '#4E637D', ({ width, height }) => width > height * 1.4],
  ['Tall Ones for the Hallway', '🚪', '#6B5B4B', ({ width, height }) => height > width],
  ['Sunday Light', '☀️', '#D9A441', ({ tags }) => tags.includes('sunset')],
  ['Trees, Trees, Trees', '🌳', '#4C7A3F', ({ kind }) => kind === 'wood'],
  ['Salt and Wind', '🌊', '#2F6B80', ({ kind }) => kind === 'sea'],
  ['Loud Geometry', '🔺', '#D1495B', ({ kind }) => kind === 'pattern'],
  ['Nothing but Colour', '🎨', '#8C2F24', ({ kind }) => kind === 'colour field'],
  ['Kitchen Wall', '🍋', '#C7A27C', ({ kind }) => kind === 'still life' || kind === 'flowers'],
  ['Mountains at Breakfast', '⛰️', '#8F6D78', ({ kind }) => kind === 'hills'],
  ['Before 1900', '🕰️', '#7B6A52', ({ year }) => year < 1900],
  ['Made This Century', '✳️', '#3A6EA5', ({ year }) => year > 2000],
]

/** The people who have published the collections of the community. */
function communityMembers(origin: string): Person[] {
  // All members share this generator, so an additional draw for one collection shifts the draws
  // for all later ones. The ids don't come from it and differ in each state.
  const random = new Random('community')
  const names = ['Juno', 'Matthis K.', 'Oda', 'The Harbour House', 'Renzo']
  return names.map((displayName, index) => {
    // Members with an even index get the six themes at even positions, the others the five at odd
    // positions. The first two members therefore cover each theme once and can use the plain
    // names. Later members repeat themes, so their names get an addition, as in "Sunday Light,
    // Oda’s pick".
    const collections = themes
      .filter((_, theme) => (theme + index) % 2 === 0)
      .map(([name, emoji, color, fits]) =>
        newCollection({
          name: index < 2 ? name : `${name}, ${displayName}’s pick`,
          emoji,
          color,
          publishedAt: new Date(Date.UTC(2025, random.integer(0, 11), random.integer(1, 28))).toISOString(),
          staffPick: random.chance(0.35),
          views: random.integer(20, 4000),
          savedBy: Array.from({ length: random.integer(0, 240) }, () => randomUUID()),
          images: random
            .shuffled(works.filter(fits))
            .slice(0, random.integer(6, 24))
            .map((work) => toCollectionImageRow(work, newNumericId(), origin)),
        }),
      )
    // These members have neither a password nor a provider, so isPasswordCorrect is false for them
    // whatever is entered.
    return newPerson(`${artists[index]?.slug}@members.example`, { displayName, collections })
  })
}

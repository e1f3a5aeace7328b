import { randomBytes, randomInt, randomUUID, scryptSync } from 'node:crypto'

/** An object with any fields, such as a record that the application sent. */
export type JsonObject = Record<string, unknown>

export type Provider = 'email' | 'google' | 'apple'

export interface TvList {
  tvs: JsonObject[]
  primaryDeviceKey: string | null
  autoReconnectEnabled: boolean
}

export interface ImageRow {
  id: string
  /**
   * `image_id`, `image_source` and `variant_key` keep the type that the application has sent. For example, a number
   * doesn't become a string.
   */
  image_id: unknown
  image_source: unknown
  variant_key: unknown
  image_url: string | null
  thumbnail_url: string | null
  image_metadata: JsonObject
}

export interface Collection {
  id: string
  name: string
  emoji: string | null
  description: string
  color: string | null
  createdAt: string
  updatedAt: string
  publishedAt: string | null
  moderation: 'ok' | 'pending_review' | 'hidden'
  /** The id of the community collection from which this collection was copied. Null if it isn't a copy. */
  copyOf: string | null
  shareToken: string | null
  staffPick: boolean
  views: number
  savedBy: string[]
  /** The picture that was added last comes first. */
  images: ImageRow[]
}

export interface TvArt {
  contentId: string
  categoryId: string | null
  sentAt: string | null
  source: string | null
  imageId: string | null
  variantKey: string
  urls: string[]
  title: string | null
}

export interface Painting {
  id: string
  url: string
  thumbUrl: string | null
  width: number
  height: number
  orientation: 'landscape' | 'portrait'
  mode: 'photo' | 'describe'
  prompt: string
  styleLabel: string
  createdAt: string
}

interface AiArt {
  /** Sorted from the newest to the oldest. */
  paintings: Painting[]
  painted: { month: string; count: number }
}

/**
 * A person with everything that the account stores for them. Tests change these fields to simulate another device of
 * the person.
 */
export interface Person {
  id: string
  email: string
  emailConfirmedAt: string | null
  displayName: string | null
  providers: Provider[]
  password: { salt: string; hash: string } | null
  createdAt: string
  tvList: TvList
  automations: JsonObject[]
  walls: JsonObject[]
  /** The person's scenes. The account server calls them "setups". */
  setups: JsonObject[]
  collections: Collection[]
  /** The record of the pictures that were sent to each TV. The keys are the device keys of the TVs. */
  tvArt: Record<string, TvArt[]>
  /**
   * The person's AI paintings, and the number of paintings ordered in the month `painted.month`. Undefined until
   * `aiArtOf` is called for this person.
   */
  aiArt?: AiArt
}

export interface SignIn {
  id: string
  personId: string
  refreshToken: string
  /**
   * Refresh tokens that were already exchanged for new ones. If one of these tokens is used again, somebody may have
   * stolen it, so the sign-in ends.
   */
  usedTokens: string[]
}

export interface Mail {
  to: string
  subject: string
  link: string
}

export interface AccountState {
  secret: string
  people: Person[]
  signIns: SignIn[]
  mails: Mail[]
  /** Uploaded pictures as Base64. The keys are the ids in the pictures' addresses. */
  pictures: Record<string, string>
  /** The reports that each installation sends by itself, for example once a day. */
  heartbeats: JsonObject[]
  /** The diagnostic reports that users have sent. */
  reports: JsonObject[]
  /**
   * One entry for each time that a user has saved or sent a picture, as the application has reported it. The chart of
   * popular pictures counts these entries.
   */
  downloads: JsonObject[]
}

export function newPerson(email: string, details: Partial<Person> = {}): Person {
  return {
    id: randomUUID(),
    email,
    emailConfirmedAt: new Date().toISOString(),
    displayName: null,
    providers: [],
    password: null,
    createdAt: new Date().toISOString(),
    tvList: { tvs: [], primaryDeviceKey: null, autoReconnectEnabled: false },
    automations: [],
    walls: [],
    setups: [],
    collections: [],
    tvArt: {},
    ...details,
  }
}

/** The person's AI art, to read and to change. */
export const aiArtOf = (person: Person): AiArt =>
  (person.aiArt ??= { paintings: [], painted: { month: '', count: 0 } })

/** Makes an id for a collection or one of its images. The application gets these ids as numbers. */
export const newNumericId = (): string => String(randomInt(1e9, 1e10))

/** The id in the form in which the application gets it. States of earlier runs also have ids that aren't numbers. */
export const toSentId = (id: string): string | number => (/^\d+$/.test(id) ? Number(id) : id)

export function newCollection(details: Partial<Collection> & { name: string }): Collection {
  const now = new Date().toISOString()
  return {
    id: newNumericId(),
    emoji: null,
    description: '',
    color: null,
    createdAt: now,
    updatedAt: now,
    publishedAt: null,
    moderation: 'ok',
    copyOf: null,
    shareToken: null,
    staffPick: false,
    views: 0,
    savedBy: [],
    images: [],
    ...details,
  }
}

const hash = (password: string, salt: string) => scryptSync(password, salt, 32, { N: 1024 }).toString('hex')

export function saltAndHashPassword(password: string): NonNullable<Person['password']> {
  const salt = randomBytes(12).toString('hex')
  return { salt, hash: hash(password, salt) }
}

export const isPasswordCorrect = ({ password }: Person, given: unknown): boolean =>
  password !== null && typeof given === 'string' && hash(given, password.salt) === password.hash

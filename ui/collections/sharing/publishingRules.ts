import { toCount } from '../../window/counts'
import { collectionHasDesktopOnlyImages } from '../records/collectionDisplayImages'
import type { UserCollection } from '../userCollection'
import { systemWords } from '../../../shared/systemWords'

const minPublishedImages = 6
const minLetters = 3
const maxNameLength = 60

/** Names that aren't allowed in the community, because they say nothing about the collection. */
const genericNames = new Set([
  'untitled',
  'untitled collection',
  'new collection',
  'my collection',
  'my collections',
  'collection',
  'collections',
  'favorites',
  'favourites',
  'test',
  'testing',
  'asdf',
  'temp',
  'misc',
])

/** Says what is wrong with a collection's name for the community. Null if the name is fine. */
export function whyNameCannotBePublished(name: string | null | undefined): string | null {
  const written = (name ?? '').normalize('NFKC').replace(/\s+/g, ' ').trim()
  if (written.length > maxNameLength) return `Keep the name to ${maxNameLength} characters or fewer.`
  if ((written.match(/\p{L}/gu)?.length ?? 0) < minLetters) return `Use at least ${minLetters} letters.`
  const words = written
    .toLowerCase()
    .replace(/[^\p{L}\p{Nd}\s]/gu, ' ')
    .replace(/\b\d+\b/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  return genericNames.has(words)
    ? 'Give it a real name. Other Frame owners will browse and search by it.'
    : null
}

type PublishRequirement = 'login' | 'email' | 'images'

/** The requirements that are still missing before a collection can be published. */
export function missingPublishRequirements({
  isAuthenticated = false,
  isEmailVerified = false,
  imageCount = 0,
  minImages = minPublishedImages,
} = {}): PublishRequirement[] {
  const missing: PublishRequirement[] = []
  if (!isAuthenticated) missing.push('login')
  if (!isEmailVerified) missing.push('email')
  if (toCount(imageCount) < minImages) missing.push('images')
  return missing
}

const refusals = new Map([
  ['email_not_verified', 'Verify your email address to publish collections.'],
  ['too_few_images', `Add at least ${minPublishedImages} images to publish this collection.`],
  ['text_flagged', "The collection name or description contains words that can't be published."],
  [
    'name_not_publishable',
    'Give this collection a real name before publishing. Other Frame owners will browse and search by it.',
  ],
  ['unmodified_copy', 'Add at least one image of your own before publishing a saved collection.'],
  ['pending_review', "This collection is under review and can't be published right now."],
  ['hidden_by_moderation', "This collection was removed from Community and can't be republished."],
  ['favorites_not_publishable', "Favorites can't be published."],
  [
    'local_images_not_publishable',
    `Community collections can only include catalog art, not photos from your ${systemWords.computer}.`,
  ],
  ['rate_limited', 'Too many attempts. Try again in a bit.'],
])

/** A message for the error code with which the server has refused a publication. */
export function publishErrorMessage(code: string | null | undefined): string {
  return refusals.get(code ?? '') ?? "Couldn't update this collection right now. Please try again."
}

/**
 * Explains where the user's published collections are, in dialogs that only offer collections to which files can be
 * added.
 */
export const publishedNotListedText =
  "Published collections aren't listed here. Use “Add to Collection” to add art to them."

/** Explains in “Add to Collection” why published collections are missing from the list, if the user adds a file. */
export const publishedNotForFilesText =
  "Published collections aren't listed here, because they can't include your own photos, crops or collages."

const requirementTexts: Record<PublishRequirement, string> = {
  login: 'Sign in before publishing.',
  email: publishErrorMessage('email_not_verified'),
  images: publishErrorMessage('too_few_images'),
}

export interface PublicationAttempt {
  collection: UserCollection
  isAuthenticated: boolean
  isEmailVerified: boolean
  /** The number of the collection's pictures on the account. */
  imageCount: number
}

/** The reason why a collection can't be published. Null if it can. The name isn't checked here. */
export function whyCollectionCannotBePublished(attempt: PublicationAttempt): string | null {
  const { collection } = attempt
  if (collection.isPublic) return 'This collection is already published.'
  if (collection.isLocalOnly) return 'Save this collection to your account before publishing.'
  if (collection.isProtected) return publishErrorMessage('favorites_not_publishable')
  const [requirement] = missingPublishRequirements(attempt)
  if (requirement) return requirementTexts[requirement]
  if (collection.moderationStatus === 'hidden') return publishErrorMessage('hidden_by_moderation')
  if (collection.moderationStatus === 'pending_review') return publishErrorMessage('pending_review')
  if (collectionHasDesktopOnlyImages(collection)) return publishErrorMessage('local_images_not_publishable')
  return null
}

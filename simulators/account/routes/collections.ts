/*
 * Keeps a person's image collections, shares them by token and decides whether they may be
 * published. Handlers look up the collection among the person's own, change the stored object in
 * place and convert it for sending with `toCollectionForOwner` or `toSentRow`. New collections and
 * images go to the front of their lists. The times `createdAt` and `updatedAt` also carry meaning:
 * if they are equal, a copied collection counts as unmodified. The community routes share the
 * lookup-free helpers for copying and sending.
 */
import { randomUUID } from 'node:crypto'
import { HttpError, withRequiredSignIn, type RouteCall, type Routes } from '../routing'
import { objectOrEmpty, objectsIn, textOrNumberAsString } from '../jsonFields'
import {
  newCollection,
  newNumericId,
  toSentId,
  type AccountState,
  type Collection,
  type JsonObject,
  type ImageRow,
  type Person,
} from '../accountState'
import { saveUploadedPicture } from './pictures'

/**
 * `is_public` and `community_url` depend on `publishedAt` alone. The moderation status is sent as
 * a field of its own, and the community list checks both.
 */
export function toCollectionForOwner(owner: Person, collection: Collection, origin: string): JsonObject {
  // The first row is the cover. As new images go to the front, that is the image added last. An
  // empty collection sends null as its cover.
  const [first] = collection.images
  return {
    id: toSentId(collection.id),
    user_id: owner.id,
    name: collection.name,
    emoji: collection.emoji,
    description: collection.description,
    color: collection.color,
    created_at: collection.createdAt,
    updated_at: collection.updatedAt,
    image_count: collection.images.length,
    cover_image: first ? { image_source: first.image_source, image_id: first.image_id } : null,
    is_public: collection.publishedAt !== null,
    published_at: collection.publishedAt,
    moderation_status: collection.moderation,
    source_collection_id: collection.copyOf && toSentId(collection.copyOf),
    community_url: collection.publishedAt ? `${origin}/community/${collection.id}` : null,
  }
}

/**
 * Searches only this person's collections, so the id of somebody else's collection gives the same
 * 404 as an unknown id.
 */
function findOwnCollectionOrThrow({ collections }: Person, id = ''): Collection {
  const found = collections.find((collection) => collection.id === id)
  if (!found) throw new HttpError(404, 'Collection not found')
  return found
}

/**
 * The token alone identifies the collection, so all people are searched, and the owner is returned
 * along with the match.
 */
export function findSharedCollectionOrThrow(
  { people }: AccountState,
  token = '',
): { owner: Person; collection: Collection } {
  for (const owner of people) {
    const collection = owner.collections.find(({ shareToken }) => shareToken === token)
    if (collection) return { owner, collection }
  }
  throw new HttpError(404, 'This shared collection is not available any more')
}

/** Copies a collection to a person's own collections. If the name is taken, the copy gets a number. */
export function addCopyOfCollection(
  person: Person,
  from: Collection,
): { copy: Collection; renamed: boolean } {
  // The number is always added to the original name: if “Sea” and “Sea 2” are taken, the copy
  // becomes “Sea 3” and not “Sea 2 2”. Counting starts at 2 because the unnumbered name counts as
  // the first.
  let name = from.name
  for (let turn = 2; person.collections.some((own) => own.name === name); turn++)
    name = `${from.name} ${turn}`
  // Rows get ids of their own, because an image is removed by its row id. The spread is shallow,
  // so both rows still share the same `image_metadata` object.
  const images = from.images.map((row) => ({ ...row, id: newNumericId() }))
  // `copyOf` keeps the id of the direct source. It later shows that a person has saved a
  // collection, and that a collection started as a copy.
  const { id: copyOf, emoji, description, color } = from
  const copy = newCollection({ name, emoji, description, color, images, copyOf })
  person.collections.unshift(copy)
  return { copy, renamed: name !== from.name }
}

/**
 * Turns an image as the application sends it into a stored row. A missing source becomes null and
 * a missing variant an empty text, so that two requests that leave them out give equal identities.
 */
function toImageRow(image: JsonObject): ImageRow {
  if (!textOrNumberAsString(image.id)) throw new HttpError(400, 'The image has no id')
  return {
    id: newNumericId(),
    image_id: image.id,
    image_source: image.source ?? null,
    variant_key: image.variant_key ?? '',
    image_url: textOrNumberAsString(image.url),
    thumbnail_url: textOrNumberAsString(image.thumbnail_url),
    image_metadata: objectOrEmpty(image.metadata),
  }
}

export const toSentRow = (row: ImageRow): JsonObject => ({ ...row, id: toSentId(row.id) })

/**
 * The row id is left out on purpose of comparison, since it differs even for equal images.
 * `String` makes the id 12 equal to “12”. Another variant of the same picture counts as a
 * different image.
 */
const identityOf = ({ image_id, image_source, variant_key }: ImageRow) =>
  [image_source, image_id, variant_key].map(String).join(' ')

const hasImage = ({ images }: Collection, row: ImageRow) =>
  images.some((other) => identityOf(other) === identityOf(row))

/**
 * Fields that are missing from the body keep their old value, so the application can send just
 * what changed.
 */
function updateDetails(collection: Collection, body: JsonObject): void {
  collection.name = textOrNumberAsString(body.name) ?? collection.name
  // Checked by type and not by content, so that an empty text can clear the description.
  if (typeof body.description === 'string') collection.description = body.description
  collection.emoji = textOrNumberAsString(body.emoji) ?? collection.emoji
  collection.color = textOrNumberAsString(body.color) ?? collection.color
  // Moves even if the body had no known field, so any call marks the collection as modified.
  collection.updatedAt = new Date().toISOString()
}

/**
 * Matches names that consist of nothing but filler words and a number, such as “New Collection 3”,
 * “untitled” or “12”, and also an empty name. “My Coast” doesn't match, because “Coast” is left
 * over.
 */
const nameless = /^(untitled|new|my)?\s*(collections?|favou?rites|test|temp|misc)?\s*\d*$/i

/** The server's error if a collection can't be published. Null if the collection can be published. */
function publishRefusal(
  person: Person,
  collection: Collection,
): { code: string; error: string; field?: string } | null {
  // Only the first reason that applies is reported, so the order of the checks matters. For
  // example, three images with an upload among them give `local_images_not_publishable`, not
  // `too_few_images`.
  const { name, images, moderation, copyOf } = collection
  if (!person.emailConfirmedAt) return { code: 'email_not_verified', error: 'Email not verified' }
  if (moderation === 'hidden') return { code: 'hidden_by_moderation', error: 'Removed by moderation' }
  if (moderation === 'pending_review') return { code: 'pending_review', error: 'Under review' }
  // A single uploaded image is enough to refuse the whole collection.
  if (images.some((row) => row.image_source === 'desktop-upload')) {
    return { code: 'local_images_not_publishable', error: 'Only catalog art can be published' }
  }
  if (images.length < 6) return { code: 'too_few_images', error: 'At least 6 images are needed' }
  if (nameless.test(name.trim())) {
    return { code: 'name_not_publishable', error: 'Give this collection a real name.', field: 'name' }
  }
  if (/\bdarn\b/i.test(name))
    return { code: 'text_flagged', error: 'This name can’t be published.', field: 'name' }
  // Equal times mean that nothing was changed since the copy was made. Adding an image or changing
  // the details moves `updatedAt` and so lifts this refusal.
  return copyOf && collection.updatedAt === collection.createdAt
    ? { code: 'unmodified_copy', error: 'Nothing of your own is in it yet' }
    : null
}

function pageOfImages({ images }: Collection, { request }: RouteCall) {
  // A missing, unreadable or zero limit becomes 100. Other values are brought into the range 1 to
  // 100, so -5 gives 1 and 500 gives 100.
  const limit = Math.min(Math.max(Number(request.query.get('limit')) || 100, 1), 100)
  // Pages count from 1, and anything lower becomes 1. With 250 images and a limit of 100, page 3
  // holds the last 50.
  const page = Math.max(Number(request.query.get('page')) || 1, 1)
  return {
    images: images.slice((page - 1) * limit, page * limit).map(toSentRow),
    total: images.length,
    totalPages: Math.ceil(images.length / limit),
    page,
  }
}

export const collectionRoutes: Routes = withRequiredSignIn({
  'GET /api/user-collections': (person, { origin }) => ({
    collections: person.collections.map((collection) => toCollectionForOwner(person, collection, origin)),
  }),

  'POST /api/user-collections': (person, { body, origin }) => {
    const collection = newCollection({ name: textOrNumberAsString(body.name) ?? 'Collection' })
    updateDetails(collection, body)
    // `updateDetails` has just set the time of the change. Setting it back makes a new collection
    // start out with equal times, as unmodified.
    collection.updatedAt = collection.createdAt
    person.collections.unshift(collection)
    return { collection: toCollectionForOwner(person, collection, origin) }
  },

  'PUT /api/user-collections/:id': (person, { params, body, origin }) => {
    const collection = findOwnCollectionOrThrow(person, params.id)
    updateDetails(collection, body)
    return { collection: toCollectionForOwner(person, collection, origin) }
  },

  'DELETE /api/user-collections/:id': (person, { params }) => {
    const gone = findOwnCollectionOrThrow(person, params.id)
    person.collections = person.collections.filter((collection) => collection !== gone)
    return { success: true }
  },

  'GET /api/user-collections/:id/images': (person, call) =>
    pageOfImages(findOwnCollectionOrThrow(person, call.params.id), call),

  'POST /api/user-collections/:id/images': (person, { params, body }) => {
    const collection = findOwnCollectionOrThrow(person, params.id)
    const row = toImageRow(body)
    // A single image that is already there is an error, whereas the bulk route only counts it.
    if (hasImage(collection, row)) throw new HttpError(409, 'This image is already in the collection')
    collection.images.unshift(row)
    collection.updatedAt = new Date().toISOString()
    return { image: toSentRow(row) }
  },

  'POST /api/user-collections/:id/images/bulk': (person, { params, body }) => {
    const collection = findOwnCollectionOrThrow(person, params.id)
    const added: ImageRow[] = []
    let duplicates = 0
    let errors = 0
    // Each row is added before the next image is checked, so duplicates within one request are
    // found too. Sending the same new image twice and one image without an id gives 1 added, 1
    // duplicate and 1 error. The image sent last ends up at the front.
    for (const image of objectsIn(body.images)) {
      // Tested here because `toImageRow` would throw, which would end the request after some of
      // the images had already been added.
      if (!textOrNumberAsString(image.id)) errors += 1
      else {
        const row = toImageRow(image)
        if (hasImage(collection, row)) duplicates += 1
        else {
          collection.images.unshift(row)
          added.push(row)
        }
      }
    }
    // A request that brought only duplicates or errors leaves the collection unmodified.
    if (added.length > 0) collection.updatedAt = new Date().toISOString()
    return { added: added.length, duplicates, errors, details: { added_images: added.map(toSentRow) } }
  },

  'DELETE /api/user-collections/:id/images/:row': (person, { params }) => {
    const collection = findOwnCollectionOrThrow(person, params.id)
    const left = collection.images.filter(({ id }) => id !== params.row)
    // An equal length means that no row had this id. The id is that of the row, not the `image_id`
    // of the picture.
    if (left.length === collection.images.length) throw new HttpError(404, 'Image not found')
    collection.images = left
    return { success: true }
  },

  'POST /api/user-collections/:id/share': (person, { params, origin }) => {
    const collection = findOwnCollectionOrThrow(person, params.id)
    // An existing token is kept, so sharing again gives the same link and earlier links go on
    // working.
    collection.shareToken ??= randomUUID()
    return { shareToken: collection.shareToken, webUrl: `${origin}/shared/${collection.shareToken}` }
  },

  'POST /api/user-collections/:id/publish': (person, { params, origin }) => {
    const collection = findOwnCollectionOrThrow(person, params.id)
    const refusal = publishRefusal(person, collection)
    // The whole refusal is passed along, so the error carries its `code` and `field` besides the
    // text.
    if (refusal) throw new HttpError(422, refusal.error, refusal)
    // Publishing a collection that is already public keeps its date. After it was withdrawn the
    // date is null, so publishing again sets a new one and the collection counts as recent.
    collection.publishedAt ??= new Date().toISOString()
    return { collection: toCollectionForOwner(person, collection, origin) }
  },

  'DELETE /api/user-collections/:id/publish': (person, { params, origin }) => {
    const collection = findOwnCollectionOrThrow(person, params.id)
    // Withdrawing clears only the date. Views, saves and copies that others have made stay.
    collection.publishedAt = null
    return { collection: toCollectionForOwner(person, collection, origin) }
  },

  'POST /api/uploads/variant-thumbnail': (_, { body, state, origin }) => {
    // Only stores the picture and returns its address. The application has to send that address
    // with an image to put it in a collection.
    const picture = textOrNumberAsString(body.imageBase64)
    if (!picture) throw new HttpError(400, 'imageBase64 is missing')
    return { url: saveUploadedPicture(state, origin, picture) }
  },
})

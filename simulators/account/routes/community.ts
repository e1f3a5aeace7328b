/*
 * Lets people browse, open and save what others have published. The list is built from the account
 * state for each request, so publishing, withdrawing or moderating a collection shows at the next
 * request. The entries refer to the stored collections, so counting a view or a save changes the
 * account state directly. Only saving needs a signed-in person.
 */
import { HttpError, withRequiredSignIn, type RouteCall, type Routes } from '../routing'
import type { AccountState, Collection, JsonObject, Person } from '../accountState'
import { addCopyOfCollection, toCollectionForOwner, toSentRow } from './collections'

interface Published {
  owner: Person
  collection: Collection
}

/**
 * Both conditions have to hold: a collection that has a publishing date but whose moderation isn't
 * “ok” stays out of the list.
 */
const listPublishedCollections = ({ people }: AccountState): Published[] =>
  people.flatMap((owner) =>
    owner.collections
      .filter(({ publishedAt, moderation }) => publishedAt && moderation === 'ok')
      .map((collection) => ({ owner, collection })),
  )

/**
 * Searches only the published collections, so one that exists but isn't public gives the same 404
 * as an unknown id.
 */
export function findPublishedCollectionOrThrow(state: AccountState, id = ''): Published {
  const found = listPublishedCollections(state).find(({ collection }) => collection.id === id)
  if (!found) throw new HttpError(404, 'Collection not found')
  return found
}

const toCard = ({ owner, collection }: Published, origin: string): JsonObject => ({
  ...toCollectionForOwner(owner, collection, origin),
  author_display_name: owner.displayName,
  is_staff_pick: collection.staffPick,
  save_count: collection.savedBy.length,
  view_count: collection.views,
  cover_thumbs: collection.images.slice(0, 4).map(({ thumbnail_url }) => thumbnail_url),
})

const WEEK = 7 * 86_400_000

/**
 * Older collections all get 0. They tie in the first comparison of the sort, which then falls
 * through to popularity. The `!` holds because listed collections have a publishing date.
 */
const publishTimeIfThisWeek = ({ collection }: Published) => {
  const at = Date.parse(collection.publishedAt!)
  return Date.now() - at < WEEK ? at : 0
}
/**
 * A save weighs as much as five views: 3 saves and 10 views give 25, which ranks above 20 views
 * without a save.
 */
const popularityOf = ({ collection }: Published) => collection.savedBy.length * 5 + collection.views

/**
 * Gives false for a visitor who isn't signed in, as `person` is null then.
 */
const hasCopyOf = (person: Person | null, { id }: Collection) =>
  person?.collections.some(({ copyOf }) => copyOf === id) ?? false

/** Answers requests to browse, open and save the collections that people have published. */
export const communityRoutes: Routes = {
  'GET /api/community': ({ state, request, origin }: RouteCall) => {
    const { query } = request
    // Without a query this is an empty text, which every name includes, so nothing is filtered
    // out.
    const words = (query.get('q') ?? '').trim().toLowerCase()
    const staff = query.get('sort') === 'staff'
    const all = listPublishedCollections(state)
      .filter(({ collection }) => !staff || collection.staffPick)
      .filter(({ collection }) => collection.name.toLowerCase().includes(words))
      // Collections published in the last week come first, starting with the newest. All others are sorted by their
      // popularity.
      .sort(
        (a, b) => publishTimeIfThisWeek(b) - publishTimeIfThisWeek(a) || popularityOf(b) - popularityOf(a),
      )
    // A missing or zero limit becomes 20, and more than 50 is cut to 50.
    const limit = Math.min(Number(query.get('limit')) || 20, 50)
    // With 45 matches and a limit of 20, an offset of 20 has more to come, since 40 is below 45.
    // An offset of 40 sends the last five.
    const offset = Math.max(Number(query.get('offset')) || 0, 0)
    return {
      collections: all.slice(offset, offset + limit).map((one) => toCard(one, origin)),
      pagination: { total: all.length, limit, offset, hasMore: offset + limit < all.length },
    }
  },

  'GET /api/community/:id': ({ state, params, origin, person }) => {
    const found = findPublishedCollectionOrThrow(state, params.id)
    const { collection, owner } = found
    return {
      collection: toCard(found, origin),
      images: collection.images.map(toSentRow),
      stats: { view_count: collection.views, save_count: collection.savedBy.length },
      viewer: {
        is_owner: owner === person,
        has_saved: hasCopyOf(person, collection),
        has_reported: false,
      },
      community_url: `${origin}/community/${collection.id}`,
    }
  },

  'POST /api/community/:id/view': ({ state, params }) => {
    // Counts each call, with no check of who is looking, so repeated views and those of the owner
    // add up too.
    findPublishedCollectionOrThrow(state, params.id).collection.views += 1
    return { success: true }
  },

  ...withRequiredSignIn({
    'POST /api/community/:id/save': (person, { state, params, origin }) => {
      const { collection, owner } = findPublishedCollectionOrThrow(state, params.id)
      if (owner === person) throw new HttpError(400, 'This collection is your own')
      // Looks at the copies the person has now, so somebody who deleted the copy may save the
      // collection again.
      if (hasCopyOf(person, collection)) {
        throw new HttpError(409, 'You have already saved this collection')
      }
      const { copy, renamed } = addCopyOfCollection(person, collection)
      // `savedBy` keeps the person even after the copy is deleted. This check stops a second save
      // from counting the same person twice in `save_count`.
      if (!collection.savedBy.includes(person.id)) collection.savedBy.push(person.id)
      return { collection: toCollectionForOwner(person, copy, origin), renamed }
    },
  }),
}

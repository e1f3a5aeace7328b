/*
 * Keeps one list of sent pictures per device key in the signed-in person's account. Items from a
 * request pass through `toTvArt` before they are stored or compared, so both sides of a comparison
 * have the same form. Recording, removing and pruning each replace the device's whole list, while
 * reading and checking leave it unchanged.
 */
import { HttpError, withRequiredSignIn, type Routes } from '../routing'
import { objectsIn, textOrNumberAsString } from '../jsonFields'
import type { JsonObject, Person, TvArt } from '../accountState'

/** Answers requests to read and change the account's record of which pictures were sent to each TV. */
export const tvArtRoutes: Routes = withRequiredSignIn({
  'GET /api/user-tv-art': (person, { request }) => ({
    art: person.tvArt[request.query.get('deviceKey') ?? ''] ?? [],
  }),

  'POST /api/user-tv-art': (person, { body }) => {
    const items = objectsIn(body.items)
    // Tested before anything is stored: 500 items are accepted, and 501 are refused as a whole.
    if (items.length > 500) throw new HttpError(400, 'At most 500 items a request')
    const key = deviceKeyOf(body)
    const sent = new Set(items.map(({ contentId }) => contentId))
    // Leaves out stored entries that are sent again, so the new version replaces the old one and
    // moves to the end.
    const kept = (person.tvArt[key] ?? []).filter(({ contentId }) => !sent.has(contentId))
    person.tvArt[key] = [...kept, ...items.map(toTvArt)]
    // Counts the items in the request, including those that replaced an entry.
    return { recorded: items.length }
  },

  'POST /api/user-tv-art/check': (person, { body }) => {
    const wanted = objectsIn(body.items).map(toTvArt)
    // The variant must always agree. Beyond that, one shared URL is enough, even if the image ids
    // differ.
    const matches = (person.tvArt[deviceKeyOf(body)] ?? []).filter((art) =>
      wanted.some(
        (item) =>
          item.variantKey === art.variantKey &&
          ((item.imageId !== null && item.imageId === art.imageId && item.source === art.source) ||
            item.urls.some((url) => art.urls.includes(url))),
      ),
    )
    return {
      matches: matches.map(({ contentId, categoryId, sentAt, variantKey }) => ({
        contentId,
        categoryId,
        sentAt,
        variantKey,
      })),
    }
  },

  'POST /api/user-tv-art/remove': (person, { body }) =>
    removeTvArtUnless(person, body, (id) => !includesId(body.contentIds, id)),

  'POST /api/user-tv-art/prune': (person, { body }) =>
    removeTvArtUnless(person, body, (id) => includesId(body.liveContentIds, id)),
})

const includesId = (list: unknown, id: string) => Array.isArray(list) && list.includes(id)

function deviceKeyOf({ deviceKey }: JsonObject): string {
  const key = textOrNumberAsString(deviceKey)
  if (!key) throw new HttpError(400, 'deviceKey is missing')
  return key
}

/**
 * Keeps the entries for which `stays` returns true and answers how many went: 5 before and 3 after
 * gives `removed: 2`. A device without a record gives 0.
 */
function removeTvArtUnless(person: Person, body: JsonObject, stays: (contentId: string) => boolean) {
  const key = deviceKeyOf(body)
  const before = person.tvArt[key] ?? []
  const after = before.filter(({ contentId }) => stays(contentId))
  person.tvArt[key] = after
  return { removed: before.length - after.length }
}

/**
 * The request calls the image's id `id`, but the record calls it `imageId`. If `urls` isn't a
 * list, it becomes an empty one, so the check can search it without a test.
 */
function toTvArt(item: JsonObject): TvArt {
  return {
    contentId: textOrNumberAsString(item.contentId) ?? '',
    categoryId: textOrNumberAsString(item.categoryId),
    sentAt: textOrNumberAsString(item.sentAt),
    source: textOrNumberAsString(item.source),
    imageId: textOrNumberAsString(item.id),
    variantKey: textOrNumberAsString(item.variantKey) ?? '',
    urls: Array.isArray(item.urls) ? item.urls.map(String) : [],
    title: textOrNumberAsString(item.title),
  }
}

/*
 * Reads and changes what one person's account stores about the home. Handlers receive the person,
 * change that object directly and return the value to answer with, while bad input ends in a
 * thrown `Refusal`. Setups depend on walls: a setup is accepted only if its wall is already
 * stored, and replacing the walls drops setups whose wall is gone. Sent art is kept in one list
 * per device key, and each change to it replaces that device's whole list.
 */
import { randomUUID } from 'node:crypto'
import { listOf, Refusal, signedIn, textOf, type Routes } from '../routing'
import type { Fields, Person, TvArt } from '../state'

/**
 * Returns the stored object itself, not a copy, so callers that assign to the result change the
 * account. It throws for an unknown id, so callers need no check of their own.
 */
function findAutomation({ automations }: Person, id = ''): Fields {
  const found = automations.find((automation) => automation.id === id)
  if (!found) throw new Refusal(404, 'Automation not found')
  return found
}

/**
 * The fields that the application sends after a run. It sends `enabled` and `completedAt` only after a one-time run.
 */
const runFields = ['lastRunAt', 'lastRunFinishedAt', 'lastRunStatus', 'lastError', 'enabled', 'completedAt']

/**
 * Walls and setups are answered together because replacing the walls can also remove setups.
 */
const wallsOf = ({ walls, setups }: Person) => ({ walls, setups })

/** What the account stores about a person's home: TVs, the art on them, automations and walls. */
export const homeRoutes: Routes = signedIn({
  'GET /api/user-tvs': (person) => person.tvList,

  'PUT /api/user-tvs': (person, { body }) => {
    if (!Array.isArray(body.tvs)) throw new Refusal(400, 'tvs must be a list')
    // Replaces the whole object instead of merging, so a setting that the request leaves out isn't
    // carried over. Only a literal `true` turns reconnecting on; the text "true" counts as false.
    person.tvList = {
      tvs: listOf(body.tvs),
      primaryDeviceKey: textOf(body.primaryDeviceKey),
      autoReconnectEnabled: body.autoReconnectEnabled === true,
    }
    return person.tvList
  },

  'GET /api/user-automations': ({ automations }) => ({ automations }),

  'POST /api/user-automations': (person, { body }) => {
    const now = new Date().toISOString()
    // An id from the caller is kept, so posting the same id again replaces that automation.
    const id = textOf(body.id) ?? randomUUID()
    // The body is spread first so that it can't override `id` or `updatedAt`. A `createdAt` in the
    // body does survive.
    const automation = { ...body, id, createdAt: body.createdAt ?? now, updatedAt: now }
    // A replaced automation moves to the end: with a, b and c stored, posting a gives b, c, a.
    person.automations = [...person.automations.filter((other) => other.id !== id), automation]
    return { automation }
  },

  'PUT /api/user-automations/:id': (person, { params, body }) => ({
    automation: Object.assign(findAutomation(person, params.id), body, { id: params.id }),
  }),

  'PATCH /api/user-automations/:id/runtime': (person, { params, body }) => {
    // Checked before the lookup and the merge, so one foreign field rejects the whole request. A
    // body with `lastRunStatus` and `name` changes nothing and is answered with "name is not run
    // metadata".
    const unknown = Object.keys(body).find((field) => !runFields.includes(field))
    if (unknown) throw new Refusal(400, `${unknown} is not run metadata`)
    return { automation: Object.assign(findAutomation(person, params.id), body) }
  },

  'DELETE /api/user-automations/:id': (person, { params }) => {
    // The lookup turns an unknown id into a 404; the filter alone would quietly succeed.
    const found = findAutomation(person, params.id)
    person.automations = person.automations.filter((automation) => automation !== found)
    return { success: true }
  },

  'GET /api/user-walls': wallsOf,

  'PUT /api/user-walls': (person, { body }) => {
    if (!Array.isArray(body.walls)) throw new Refusal(400, 'walls must be a list')
    const updatedAt = new Date().toISOString()
    person.walls = listOf(body.walls).map((wall) => ({ ...wall, updatedAt }))
    // Must run after the new walls are assigned, because it tests against them. If setups exist
    // for walls 1 and 2 and only wall 2 is sent, the setup for wall 1 goes.
    person.setups = person.setups.filter(({ wallId }) => person.walls.some(({ id }) => id === wallId))
    return wallsOf(person)
  },

  'PUT /api/user-walls/setups/:id': (person, { params, body, origin, state }) => {
    if (!person.walls.some(({ id }) => id === body.wallId)) {
      throw new Refusal(409, 'insert violates foreign key constraint "wall_setups_wall_id_fkey"')
    }
    // Takes the Base64 text out of each TV, so the setup holds only an address for the picture. A
    // TV without a new picture keeps the `thumbUrl` that it was sent with.
    const tvs = listOf(body.tvs).map(({ thumbBase64, ...tv }) => {
      const picture = textOf(thumbBase64)
      return picture ? { ...tv, thumbUrl: keepPicture(state, origin, picture) } : tv
    })
    const setup = { ...body, id: params.id, tvs }
    person.setups = [...person.setups.filter(({ id }) => id !== params.id), setup]
    return setup
  },

  'DELETE /api/user-walls/setups/:id': (person, { params }) => {
    // Unlike the deletion of an automation, this also succeeds for an unknown id.
    person.setups = person.setups.filter(({ id }) => id !== params.id)
    return { success: true }
  },

  'GET /api/user-tv-art': (person, { request }) => ({
    art: person.tvArt[request.query.get('deviceKey') ?? ''] ?? [],
  }),

  'POST /api/user-tv-art': (person, { body }) => {
    const items = listOf(body.items)
    if (items.length > 500) throw new Refusal(400, 'At most 500 items a request')
    const key = deviceKeyOf(body)
    // New items replace stored ones with the same `contentId`: a and b stored, then b and c sent,
    // gives a, b, c with the new b.
    const sent = new Set(items.map(({ contentId }) => contentId))
    const kept = (person.tvArt[key] ?? []).filter(({ contentId }) => !sent.has(contentId))
    person.tvArt[key] = [...kept, ...items.map(toTvArt)]
    return { recorded: items.length }
  },

  'POST /api/user-tv-art/check': (person, { body }) => {
    const wanted = listOf(body.items).map(toTvArt)
    // A match needs the same variant, and then either the same image id from the same source or
    // one shared URL. The null check keeps two items without an image id from counting as the same
    // image.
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
    keepArt(person, body, (id) => !has(body.contentIds, id)),
  'POST /api/user-tv-art/prune': (person, { body }) =>
    keepArt(person, body, (id) => has(body.liveContentIds, id)),
})

/**
 * Anything other than an array contains no id.
 */
const has = (list: unknown, id: string) => Array.isArray(list) && list.includes(id)

function deviceKeyOf({ deviceKey }: Fields): string {
  const key = textOf(deviceKey)
  if (!key) throw new Refusal(400, 'deviceKey is missing')
  return key
}

/**
 * `stays` decides which entries survive, which lets removing and pruning share this code. With a,
 * b and c stored, pruning with only b live keeps b and answers `removed: 2`.
 */
function keepArt(person: Person, body: Fields, stays: (contentId: string) => boolean) {
  const key = deviceKeyOf(body)
  const before = person.tvArt[key] ?? []
  const after = before.filter(({ contentId }) => stays(contentId))
  person.tvArt[key] = after
  return { removed: before.length - after.length }
}

/**
 * The sender's `id` becomes `imageId`. `contentId` and `variantKey` fall back to empty text, so
 * they are never null in a stored entry.
 */
function toTvArt(item: Fields): TvArt {
  return {
    contentId: textOf(item.contentId) ?? '',
    categoryId: textOf(item.categoryId),
    sentAt: textOf(item.sentAt),
    source: textOf(item.source),
    imageId: textOf(item.id),
    variantKey: textOf(item.variantKey) ?? '',
    urls: Array.isArray(item.urls) ? item.urls.map(String) : [],
    title: textOf(item.title),
  }
}

/** Stores a picture that was sent as Base64, and returns its address on this server. */
export function keepPicture(
  state: { pictures: Record<string, string> },
  origin: string,
  base64: string,
): string {
  const id = randomUUID()
  // Drops the prefix of a data URL: "data:image/jpeg;base64,AAAA" is stored as "AAAA". Text
  // without such a prefix stays as it is.
  state.pictures[id] = base64.replace(/^data:[^,]*,/, '')
  return `${origin}/uploads/${id}.jpg`
}

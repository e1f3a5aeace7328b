/*
 * Turns a request to the art app into the fields of its answer. The request's name selects a
 * function from one table, and that function reads or changes the state that it gets as an
 * `ArtApp`. It refuses a request by throwing an `ArtAppError`, and returns null if the TV stays
 * silent. Checks come before changes, so a refused request leaves the pieces, settings and
 * slideshow as they were. The caller adds the event's name and the request's id to the fields.
 */
import type { TvBehaviour } from './behaviour'
import type { Client } from './channels'
import { toListEntry, type Gallery, type Piece } from './gallery'

/** A request to the art app, as the client sent it. */
export interface ArtRequest {
  request: string
  id?: string
  request_id?: string
  [member: string]: unknown
}

/** Thrown to answer a request with an error. If `code` is empty, the answer has no error code. */
export class ArtAppError extends Error {
  /**
   * Only an empty string counts as no code. The number 0 is still sent as an error code.
   */
  constructor(readonly code: string | number) {
    super(`Refused with ${code}`)
  }
}

/**
 * Also the answer to `api_version` if the TV's behaviour has no version, so that such a TV looks
 * as if it didn't know the request.
 */
export const UNKNOWN_REQUEST = '-9'
/**
 * Covers missing or malformed fields, values out of range and ids that the gallery doesn't
 * contain. A client can't tell these cases apart by the code.
 */
export const INVALID_REQUEST = '-7'
export const REFUSED_PICTURE = '-1'
const PROTECTED_PIECE = '-10'

export interface Slideshow {
  /** How many minutes each piece is shown, or "off" if the slideshow is off. */
  value: string
  /**
   * With "slideshow" the pieces follow each other in the gallery's order, and with
   * "shuffleslideshow" in a random one.
   */
  type: string
  /**
   * This has the name that clients use, because the whole object is copied into answers without
   * renaming its fields.
   */
  category_id: string
}

/** What requests can read and change in the art app. */
export interface ArtApp {
  readonly behaviour: TvBehaviour
  readonly gallery: Gallery
  /**
   * All values are text, including the numbers. Code that calculates with them must convert them
   * first.
   */
  settings: Record<string, string>
  slideshow: Slideshow
  setSlideshow(slideshow: Slideshow): void
  pauseSlideshow(): void
  artMode: boolean
  show(piece: Piece, askedBy: Client): void
  broadcast(event: string, fields: object, except: Client): void
}

type Answer = Record<string, unknown>

/** The answers to these requests have one of two names, depending on the TV's model. */
export const answerNames: Record<string, [string, string]> = {
  api_version: ['api_version', 'get_api_version'],
  get_content_list: ['get_content_list', 'content_list'],
  get_current_artwork: ['current_artwork', 'get_current_artwork'],
  select_image: ['image_selected', 'select_image'],
  delete_image_list: ['image_deleted', 'delete_image_list'],
  get_matte_list: ['matte_list', 'get_matte_list'],
  change_matte: ['change_matte', 'matte_changed'],
  get_photo_filter_list: ['photo_filter_list', 'get_photo_filter_list'],
  set_photo_filter: ['set_photo_filter', 'photo_filter_changed'],
  get_slideshow_status: ['get_slideshow_status', 'slideshow_status'],
  get_auto_rotation_status: ['get_auto_rotation_status', 'auto_rotation_status'],
  set_slideshow_status: ['set_slideshow_status', 'set_auto_rotation_status'],
  set_auto_rotation_status: ['set_auto_rotation_status', 'auto_rotation_changed'],
  get_artmode_settings: ['get_artmode_settings', 'artmode_settings'],
  get_artmode_status: ['get_artmode_status', 'artmode_status'],
  set_motion_sensitivity: ['set_motion_sensitivity', 'motion_sensitivity'],
  set_motion_timer: ['set_motion_timer', 'motion_timer'],
  set_brightness_sensor_setting: ['set_brightness_sensor_setting', 'brightness_sensor_setting'],
}

/**
 * The part of a matte id before the first underscore must be one of these. In "modern_black", that
 * is "modern".
 */
const matteTypes = [
  'none',
  'modernthin',
  'modern',
  'modernwide',
  'flexible',
  'shadowbox',
  'panoramic',
  'triptych',
  'mix',
  'squares',
]

/** The colours of the mattes, as red, green and blue. */
export const matteColours: Record<string, [number, number, number]> = {
  black: [34, 34, 33],
  neutral: [137, 136, 134],
  antique: [224, 219, 210],
  warm: [231, 231, 223],
  polar: [232, 230, 231],
  sand: [164, 145, 113],
  seafoam: [90, 104, 101],
  sage: [170, 176, 141],
  burgandy: [98, 39, 46],
  navy: [39, 53, 74],
  apricot: [239, 188, 96],
  byzantine: [136, 86, 137],
  lavender: [182, 171, 177],
  redorange: [219, 103, 66],
  skyblue: [105, 192, 211],
  turquoise: [46, 150, 141],
}

const selectableCategories = ['MY-C0002', 'MY-C0003', 'MY-C0004']

/**
 * Carries out a request and returns the answer, or null if the TV doesn't answer. `PictureTransfers` does this for
 * requests for uploads and thumbnails.
 */
export function answerArtRequestOrThrow(app: ArtApp, request: ArtRequest, client: Client): Answer | null {
  // The name comes from the client. Without the check for an own member, a name such as "toString"
  // would find a function that every object inherits, and the next lines would call it as if it
  // were an answer.
  const answer = Object.hasOwn(answers, request.request) ? answers[request.request] : undefined
  if (!answer) throw new ArtAppError(UNKNOWN_REQUEST)
  return answer(app, request, client)
}

const answers: Record<string, (app: ArtApp, request: ArtRequest, client: Client) => Answer | null> = {
  api_version({ behaviour }) {
    if (behaviour.apiVersion === null) throw new ArtAppError(UNKNOWN_REQUEST)
    return { version: behaviour.apiVersion }
  },

  get_content_list(app, request) {
    // A list takes precedence over a single id, and null means that all pieces are wanted. An
    // empty list isn't null, so it matches no piece and the answer is an empty list.
    const wanted = contentIdsIn(request.content_id_list) ?? (request.content_id ? [request.content_id] : null)
    const entries = app.gallery
      .listEntries(Date.now())
      .filter((entry) => !wanted || wanted.includes(entry.content_id))
      .filter((entry) => typeof request.category !== 'string' || entry.category_id === request.category)
    return { content_list: encodeList(app, entries) }
  },

  get_current_artwork({ gallery }) {
    const piece = gallery.find(gallery.current)
    // If no piece is current, the answer has an empty id instead of an error.
    return piece ? toListEntry(piece, piece.categories[0]) : { content_id: '' }
  },

  select_image(app, { category_id: category, content_id: id, show }, client) {
    // The category is optional and is only checked. The piece is found by its id alone.
    if (category != null && !selectableCategories.includes(String(category)))
      throw new ArtAppError(INVALID_REQUEST)
    const piece = findPieceOrThrow(app, id)
    // This can't be part of `show`, because the slideshow itself calls `show` for each new piece
    // and would stop after the first.
    app.pauseSlideshow()
    if (show) app.show(piece, client)
    // Without `show`, a TV that shows a programme continues with the programme. The piece appears when the TV shows art
    // again.
    else app.gallery.current = piece.contentId
    return { content_id: piece.contentId, category_id: piece.categories[0], is_shown: show ? 'Yes' : 'No' }
  },

  delete_image_list(app, request, client) {
    const ids = contentIdsIn(request.content_id_list) ?? []
    // A missing list and an empty one are both refused.
    if (!ids.length) throw new ArtAppError(INVALID_REQUEST)
    // Unknown ids are left out without an error. If a request names one known and one unknown
    // piece, the known piece is deleted and the answer contains just its id.
    const pieces = ids.map((id) => app.gallery.find(id)).filter((piece) => piece !== undefined)
    // One protected piece is enough to refuse the whole request. This must come before the loop
    // below, or some pieces would be gone although the client gets an error.
    if (pieces.some((piece) => piece.contentId.startsWith('SAM-'))) throw new ArtAppError(PROTECTED_PIECE)
    const deleted = pieces.filter((piece) => !piece.ignoresDeletion).map((piece) => piece.contentId)
    for (const id of deleted) app.gallery.remove(id)
    const answer = {
      content_id_list: encodeList(
        app,
        deleted.map((id) => ({ content_id: id })),
      ),
    }
    // The client that asked is left out, because it learns the ids from its own answer.
    if (deleted.length) app.broadcast('image_deleted', answer, client)
    // A single piece that ignores its deletion leaves the client without an answer, even if other
    // pieces of the same request have been deleted and announced to the other clients.
    return pieces.some((piece) => piece.ignoresDeletion) ? null : answer
  },

  get_matte_list: (app) => ({
    matte_type_list: encodeList(
      app,
      matteTypes.map((type) => ({ matte_type: type })),
    ),
    matte_color_list: encodeList(
      app,
      Object.entries(matteColours).map(([color, [R, G, B]]) => ({ color, R, G, B })),
    ),
  }),

  change_matte(app, { content_id: id, matte_id: matte }) {
    const piece = findPieceOrThrow(app, id)
    // Only the type is compared with the list. The colour after the underscore is stored as the
    // client sent it.
    if (typeof matte !== 'string' || !matteTypes.includes(matte.split('_')[0] ?? ''))
      throw new ArtAppError(INVALID_REQUEST)
    // The longer side must be exactly 3840, whichever way the picture is turned: 3840 × 2160 and
    // 2160 × 3840 pass, and 1920 × 1080 is refused.
    if (Math.max(piece.width, piece.height) !== 3840) throw new ArtAppError(INVALID_REQUEST)
    piece.matteId = matte
    piece.portraitMatteId = matte
    return { content_id: piece.contentId, matte_id: matte }
  },

  get_photo_filter_list: (app) => ({
    filter_list: encodeList(
      app,
      app.behaviour.photoFilters.map((filter) => ({ filter_id: filter })),
    ),
  }),

  set_photo_filter(app, { content_id: id, filter_id: filter }) {
    const piece = findPieceOrThrow(app, id)
    if (!app.behaviour.photoFilters.includes(String(filter))) throw new ArtAppError(INVALID_REQUEST)
    piece.photoFilter = String(filter)
    return { content_id: piece.contentId, filter_id: piece.photoFilter }
  },

  // Both names for this request read the same slideshow. It keeps its value while it is paused, so
  // the answer doesn't tell whether pieces are changing.
  get_slideshow_status: ({ slideshow }) => ({ ...slideshow }),
  get_auto_rotation_status: ({ slideshow }) => ({ ...slideshow }),
  set_slideshow_status: setSlideshow,
  set_auto_rotation_status: setSlideshow,

  get_artmode_settings(app, { setting }) {
    // Without `setting`, the answer contains all settings. An unknown name leaves no items, which
    // the next line refuses.
    const items = Object.entries(app.settings).filter(([item]) => setting === undefined || item === setting)
    if (!items.length) throw new ArtAppError(INVALID_REQUEST)
    // This list is JSON text for every model, unlike the lists that go through `encodeList`.
    return { data: JSON.stringify(items.map(([item, value]) => ({ item, value }))) }
  },

  get_brightness: ({ settings }) => ({ value: settings.brightness }),
  get_color_temperature: ({ settings }) => ({ value: settings.color_temperature }),
  get_motion_timer: ({ settings }) => ({ value: settings.motion_timer }),
  get_motion_sensitivity: ({ settings }) => ({ value: settings.motion_sensitivity }),
  get_brightness_sensor_setting: ({ settings }) => ({ value: settings.brightness_sensor_setting }),

  // Both ends of the range are allowed, here 0 and 10.
  set_brightness: (app, { value }) => changeNumberSetting(app, 'brightness', value, 0, 10),
  set_color_temperature: (app, { value }) => changeNumberSetting(app, 'color_temperature', value, -5, 5),
  set_motion_sensitivity: (app, { value }) =>
    changeTextSetting(app, 'motion_sensitivity', value, ['1', '2', '3']),
  set_motion_timer: (app, { value }) =>
    changeTextSetting(app, 'motion_timer', value, ['off', '0', '5', '15', '30', '60', '120', '240']),
  set_brightness_sensor_setting: (app, { value }) =>
    changeTextSetting(app, 'brightness_sensor_setting', value, ['on', 'off']),

  get_artmode_status: ({ artMode }) => ({ value: artMode ? 'on' : 'off' }),
  get_current_rotation: ({ behaviour }) => ({
    current_rotation_status: behaviour.hangs === 'portrait' ? 2 : 1,
  }),
}

function setSlideshow(app: ArtApp, { value, type, category_id: category }: ArtRequest): Answer {
  // The minutes must be text without a leading zero: "15" passes, but "0", "015" and the number 15
  // don't. Zero has to be refused because the value becomes the interval of a timer.
  const duration = value === 'off' || (typeof value === 'string' && /^[1-9]\d*$/.test(value))
  const order = type === 'slideshow' || type === 'shuffleslideshow'
  // The order and the category are required even if the slideshow is turned off.
  if (!duration || !order || typeof category !== 'string') throw new ArtAppError(INVALID_REQUEST)
  app.setSlideshow({ value, type, category_id: category })
  return { ...app.slideshow }
}

function changeNumberSetting(app: ArtApp, item: string, value: unknown, least: number, most: number): Answer {
  // A number sent as text, such as "5", is refused.
  if (typeof value !== 'number' || value < least || value > most) throw new ArtAppError(INVALID_REQUEST)
  // The setting becomes text, but the answer repeats the number. After a request with 7, this
  // answer contains 7, and a later `get_brightness` returns "7".
  app.settings[item] = String(value)
  return { value }
}

function changeTextSetting(app: ArtApp, item: string, value: unknown, choices: string[]): Answer {
  if (typeof value !== 'string' || !choices.includes(value)) throw new ArtAppError(INVALID_REQUEST)
  app.settings[item] = value
  return { value }
}

function findPieceOrThrow(app: ArtApp, id: unknown): Piece {
  const piece = app.gallery.find(id)
  if (!piece) throw new ArtAppError(INVALID_REQUEST)
  return piece
}

/** The ids in the field `content_id_list` of a request. Null if the field isn't a list. */
export function contentIdsIn(list: unknown): unknown[] | null {
  // Entries that are null or have no id become undefined instead of being dropped, so the result
  // is as long as the list.
  return Array.isArray(list) ? list.map((entry: { content_id?: unknown } | null) => entry?.content_id) : null
}

/**
 * For models with "text", the list is a JSON string inside the answer, and the client has to parse
 * it separately.
 */
function encodeList(app: ArtApp, list: unknown[]) {
  return app.behaviour.lists === 'text' ? JSON.stringify(list) : list
}

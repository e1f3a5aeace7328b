/*
 * Answers the requests about AI art: the offered options, orders for paintings, the list of a
 * person's paintings, and the example pictures. An order is checked, counted against the monthly
 * allowance, painted, stored as two files and then added to the person's list. The allowance and
 * the list both live in the object that aiArtOf returns, but they change independently. The
 * configured behaviour can make an order slow, refused or unsaved.
 */
import { randomUUID } from 'node:crypto'
import sharp from 'sharp'
import { readCachedOrPaint } from '../../art/pictureCache'
import { createAiPainting } from '../../art/renderWork'
import { renderDogPhoto } from '../../art/samplePhotos'
import { aiArtOptions, exampleDescriptions, styles } from '../aiArt/aiArtOptions'
import {
  HttpError,
  CustomResponse,
  numberInQuery,
  withRequiredSignIn,
  type RouteCall,
  type Routes,
} from '../routing'
import { textOrNumberAsString } from '../jsonFields'
import { aiArtOf, type JsonObject, type Painting, type Person } from '../accountState'

export const paintingsAMonth = 40

/**
 * The month in UTC, such as "2025-03". The reset date in usageOf uses UTC as well, so both change
 * at the same moment.
 */
const thisMonth = () => new Date().toISOString().slice(0, 7)

/** How many paintings of this month count against the person's allowance. Deleted paintings count, too. */
export const paintingCountThisMonth = (person: Person): number => {
  // Nothing resets the count when a month ends. A count stored for another month is simply read as
  // 0.
  const { month, count } = aiArtOf(person).painted
  return month === thisMonth() ? count : 0
}

export function setPaintingCountThisMonth(person: Person, count: number): void {
  aiArtOf(person).painted = { month: thisMonth(), count }
}

function usageOf(person: Person): JsonObject {
  // Date.UTC carries an excess month over into the next year, so in December the reset date
  // becomes 1 January.
  const now = new Date()
  return {
    remaining: Math.max(0, paintingsAMonth - paintingCountThisMonth(person)),
    limit: paintingsAMonth,
    resetsAt: new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() + 1, 1)).toISOString(),
  }
}

const sizes = { landscape: { width: 3840, height: 2160 }, portrait: { width: 2160, height: 3840 } }

async function carryOutPaintingOrder(person: Person, call: RouteCall): Promise<JsonObject> {
  const { body, behaviour, paintings, origin } = call
  const { outcome, takesMs } = behaviour.painting
  // Reads the usage at the moment of the refusal, so any correction of the count must come before
  // the call.
  const refuse = (status: number, error: string, code: string): never => {
    throw new HttpError(status, error, { code, usage: usageOf(person) })
  }
  const prompt = textOrNumberAsString(body.prompt) ?? ''
  const style = styles.find(({ id }) => id === body.style)
  const photo = textOrNumberAsString(body.photoBase64)
  const mode = body.mode === 'photo' ? 'photo' : 'describe'
  const orientation = body.orientation === 'portrait' ? 'portrait' : 'landscape'
  // The refusals from here to the count come before it, so they cost nothing. No await may be
  // added in between, or a second order could pass this check before the first one is counted.
  if (paintingCountThisMonth(person) >= paintingsAMonth)
    refuse(429, "You've used all of this month's paintings.", 'limit_reached')
  if (!style) refuse(400, 'That style is no longer offered. Choose another one.', 'unknown_style')
  // A photo order needs only the photo. A described one needs words that aren't just spaces, and
  // may still bring a photo, which is then passed on with isSubject false.
  if (mode === 'photo' ? !photo : !prompt.trim())
    refuse(400, 'There is nothing to paint.', 'nothing_to_paint')
  if (outcome === 'refused') {
    refuse(422, "This one can't be painted. Try another photo or other words.", 'refused')
  }

  // Counts the painting before it is made, so that two orders at the same time can't both use the last painting of the
  // month's allowance.
  setPaintingCountThisMonth(person, paintingCountThisMonth(person) + 1)
  const size = sizes[orientation]
  // TypeScript doesn't conclude from the call of refuse that style is set, hence the "!".
  const order = {
    text: prompt,
    photo: photo ? { bytes: Buffer.from(photo, 'base64'), isSubject: mode === 'photo' } : null,
    style: style!.id,
    ...size,
  }
  // The painting and the delay run side by side, so a painting that needs 300 ms with takesMs at
  // 1000 is answered after about 1000 ms. A failed painting is refused without waiting for the
  // delay.
  const [picture] = await Promise.all([
    createAiPainting(order).catch(() => {
      // Gives the painting back before refuse reads the usage. If the fortieth order fails, the
      // count goes from 39 to 40 and back, and the answer reports one remaining.
      setPaintingCountThisMonth(person, paintingCountThisMonth(person) - 1)
      return refuse(422, "That photo can't be read. Try another one.", 'unreadable')
    }),
    new Promise((resolve) => setTimeout(resolve, takesMs)),
  ])
  const id = randomUUID()
  paintings.save(`${id}.jpg`, picture)
  // Fits the longer side to 640, so a landscape painting becomes 640 × 360 and a portrait one 360
  // × 640.
  paintings.save(`${id}-small.jpg`, await sharp(picture).resize(640, 640, { fit: 'inside' }).toBuffer())
  const made: Painting = {
    id,
    url: `${origin}/paintings/${id}.jpg`,
    thumbUrl: `${origin}/paintings/${id}-small.jpg`,
    ...size,
    orientation,
    mode,
    prompt,
    styleLabel: style!.label,
    createdAt: new Date().toISOString(),
  }
  // Adding at the front keeps the newest painting first. With "not saved", the files exist and the
  // painting counts, but the list doesn't contain it and the answer has null for "saved".
  if (outcome !== 'not saved') aiArtOf(person).paintings.unshift(made)
  const { url, thumbUrl, width, height } = made
  return {
    url,
    thumbUrl,
    width,
    height,
    usage: usageOf(person),
    saved: outcome === 'not saved' ? null : { id },
  }
}

/** Paints one of the small examples that the application shows for styles and ideas. */
async function paintExample(motif: string, style: string, orientation: string, longSide: number) {
  // Keeps the shape 16:9: 960 gives 540, and 480 gives 270.
  const short = Math.round((longSide * 9) / 16)
  const isUpright = orientation === 'portrait'
  return createAiPainting({
    text: exampleDescriptions[motif] ?? '',
    photo: motif === 'dog' ? { bytes: await renderDogPhoto(960), isSubject: true } : null,
    style,
    width: isUpright ? short : longSide,
    height: isUpright ? longSide : short,
  })
}

export const aiArtRoutes: Routes = {
  'GET /api/ai-art/options': ({ behaviour, person, origin }) => {
    if (behaviour.painting.outcome === 'not offered') throw new HttpError(404, 'Not found')
    return { ...aiArtOptions(origin), ...(person && { usage: usageOf(person) }) }
  },

  ...withRequiredSignIn({
    'POST /api/ai-art/generate': carryOutPaintingOrder,

    'GET /api/ai-art/paintings': (person, call) => {
      const { paintings } = aiArtOf(person)
      const offset = numberInQuery(call, 'offset', 0)
      return {
        paintings: paintings.slice(offset, offset + numberInQuery(call, 'limit', 50)),
        total: paintings.length,
      }
    },

    // The painting's file isn't deleted, because collections may contain its address.
    'DELETE /api/ai-art/paintings/:id': (person, { params }) => {
      // Only the list changes here, not the count in "painted", so deleting a painting doesn't
      // free a place in the allowance.
      const art = aiArtOf(person)
      if (!art.paintings.some(({ id }) => id === params.id)) throw new HttpError(404, 'Painting not found')
      art.paintings = art.paintings.filter(({ id }) => id !== params.id)
      return { success: true }
    },
  }),

  'GET /ai-art/examples/:name.jpg': async ({ params }) => {
    // Reverses the address made by aiArtOptions: "garden.van-gogh.portrait.960" gives four parts.
    const [motif = '', style = '', orientation = '', size] = params.name!.split('.')
    const longSide = size === '960' ? 960 : 480
    // "dog" is tested separately because it is painted from a photo and has no description.
    if ((motif !== 'dog' && !exampleDescriptions[motif]) || !styles.some(({ id }) => id === style))
      throw new HttpError(404, 'No such example')
    // Uses longSide instead of the requested size, so all sizes other than 960 share the picture
    // with 480.
    const name = `example-${[motif, style, orientation, longSide].join('-')}.jpg`
    return new CustomResponse({
      body: await readCachedOrPaint(name, () => paintExample(motif, style, orientation, longSide)),
      headers: { 'Content-Type': 'image/jpeg', 'Cache-Control': 'public, max-age=31536000' },
    })
  },
}

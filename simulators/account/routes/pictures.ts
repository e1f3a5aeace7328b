import { randomUUID } from 'node:crypto'
import { findWorkOrVariation } from '../../art/workVariations'
import { renderMattedThumbnail } from '../mattedThumbnail'
import { readableByPages } from '../../web/webServer'
import { HttpError, CustomResponse, type RouteCall, type Routes } from '../routing'

const createJpegAnswer = (body: Buffer) =>
  new CustomResponse({ body, headers: { ...readableByPages, 'Content-Type': 'image/jpeg' } })

/** The pictures that this server stores or draws. The keys are the first parts of their paths. */
const storedPictures: Record<string, (call: RouteCall) => CustomResponse | Promise<CustomResponse>> = {
  uploads({ state, params }) {
    const picture = state.pictures[params.id ?? '']
    if (!picture) throw new HttpError(404, 'No such picture')
    return createJpegAnswer(Buffer.from(picture, 'base64'))
  },

  paintings({ paintings, params }) {
    const picture = paintings.read(`${params.id}.jpg`)
    if (!picture) throw new HttpError(404, 'No such picture')
    return createJpegAnswer(picture)
  },

  async framed({ params }) {
    const pictures = (params.id ?? '').split('+').map(findWorkOrVariation)
    if (!pictures.every((work) => work !== undefined)) throw new HttpError(404, 'No such picture')
    return createJpegAnswer(await renderMattedThumbnail(pictures))
  },
}

/** The pictures that the account server delivers. It never downloads anything from another host. */
export const pictureRoutes: Routes = {
  'GET /uploads/:id.jpg': storedPictures.uploads!,
  'GET /framed/:id.jpg': storedPictures.framed!,
  'GET /paintings/:id.jpg': storedPictures.paintings!,

  'GET /api/image-proxy': async (call) => {
    const url = call.request.query.get('url') ?? ''
    if (!URL.canParse(url)) throw new HttpError(400, 'url is missing')
    const wanted = new URL(url)
    const [, folder = '', id = ''] =
      /^\/(uploads|framed|paintings)\/([\w+-]+)\.jpg$/.exec(wanted.pathname) ?? []
    return (
      storedPictures[folder]?.({ ...call, params: { id } }) ??
      new CustomResponse(await call.showPicture(wanted))
    )
  },
}

/** Stores a picture that was sent as Base64, and returns its address on this server. */
export function saveUploadedPicture(
  state: { pictures: Record<string, string> },
  origin: string,
  base64: string,
): string {
  const id = randomUUID()
  state.pictures[id] = base64.replace(/^data:[^,]*,/, '')
  return `${origin}/uploads/${id}.jpg`
}

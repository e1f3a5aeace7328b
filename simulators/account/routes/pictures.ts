import { findWorkOrVariation } from '../../art/workVariations'
import { framedPicture } from '../framed'
import { Refusal, Reply, type Call, type Routes } from '../routing'

const jpeg = (body: Buffer) => new Reply({ body, headers: { 'Content-Type': 'image/jpeg' } })

/** Pictures that this server stores or makes itself, by the first part of their path. */
const own: Record<string, (call: Call) => Reply | Promise<Reply>> = {
  uploads({ state, params }) {
    const picture = state.pictures[params.id ?? '']
    if (!picture) throw new Refusal(404, 'No such picture')
    return jpeg(Buffer.from(picture, 'base64'))
  },

  paintings({ paintings, params }) {
    const picture = paintings.read(`${params.id}.jpg`)
    if (!picture) throw new Refusal(404, 'No such picture')
    return jpeg(picture)
  },

  async framed({ params }) {
    const pictures = (params.id ?? '').split('+').map(findWorkOrVariation)
    if (!pictures.every((work) => work !== undefined)) throw new Refusal(404, 'No such picture')
    return jpeg(await framedPicture(pictures))
  },
}

/** The pictures that the account server delivers. It never downloads anything from another host. */
export const pictureRoutes: Routes = {
  'GET /uploads/:id.jpg': own.uploads!,
  'GET /framed/:id.jpg': own.framed!,
  'GET /paintings/:id.jpg': own.paintings!,

  'GET /api/image-proxy': async (call) => {
    const url = call.request.query.get('url') ?? ''
    if (!URL.canParse(url)) throw new Refusal(400, 'url is missing')
    const wanted = new URL(url)
    const [, folder = '', id = ''] =
      /^\/(uploads|framed|paintings)\/([\w+-]+)\.jpg$/.exec(wanted.pathname) ?? []
    return own[folder]?.({ ...call, params: { id } }) ?? new Reply(await call.showPicture(wanted))
  },
}

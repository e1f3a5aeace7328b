import { Refusal, Reply, type Call, type Routes } from '../routing'

const uploaded = ({ state, params }: Call): Reply => {
  const picture = state.pictures[params.id ?? '']
  if (!picture) throw new Refusal(404, 'No such picture')
  return new Reply({ body: Buffer.from(picture, 'base64'), headers: { 'Content-Type': 'image/jpeg' } })
}

/** Pictures by way of the account server. Nothing is ever fetched from other hosts. */
export const pictureRoutes: Routes = {
  'GET /uploads/:id.jpg': uploaded,

  'GET /api/image-proxy': async (call) => {
    const url = call.request.query.get('url') ?? ''
    if (!URL.canParse(url)) throw new Refusal(400, 'url is missing')
    const wanted = new URL(url)
    const id = /^\/uploads\/([\w-]+)\.jpg$/.exec(wanted.pathname)?.[1]
    return id ? uploaded({ ...call, params: { id } }) : new Reply(await call.showPicture(wanted))
  },
}

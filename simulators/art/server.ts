import { startWebServer, type Answer, type WebServer } from '../web/server'
import { pictureOf } from './gallery'
import { readAddress } from './sources'
import { works } from './works'

/** One server for the pictures of all art sources. "/" shows all works as a page, "/works" lists them as JSON. */
export function startArtServer({ port }: { port?: number } = {}): Promise<WebServer> {
  return startWebServer(async ({ path, query }) => {
    if (path === '/') return { body: wall() }
    if (path === '/works') return { body: works }
    return pictureAnswer(new URL(`${path}?${query.toString()}`, 'http://127.0.0.1'))
  }, port)
}

/** The answer to a request for a picture. Only the path and the query of the address matter, not its host. */
export async function pictureAnswer(address: URL): Promise<Answer> {
  const wanted = readAddress(address)
  if (!wanted) return { status: 404, body: 'No such picture' }
  return {
    body: await pictureOf(wanted.work, wanted),
    headers: { 'Content-Type': 'image/jpeg', 'Cache-Control': 'public, max-age=31536000' },
  }
}

function wall(): string {
  const frames = works.map(
    ({ id, title, artist, year, width, height }) =>
      `<figure><img loading="lazy" src="/works/${id}.jpg?h=320" height="320" width="${Math.round((320 * width) / height)}" alt="">` +
      `<figcaption>${title}<br>${artist.name}, ${year}</figcaption></figure>`,
  )
  return `<!doctype html><meta charset="utf-8"><title>Simulated art</title>
<style>body{background:#1a1f28;color:#f3efe6;font:14px sans-serif;display:flex;flex-wrap:wrap;gap:24px;padding:24px}
figure{margin:0}figcaption{padding-top:6px}</style>${frames.join('\n')}`
}

import { readableByPages, startWebServer, type Answer, type WebServer } from '../web/webServer'
import { renderWork } from './renderWork'
import { parsePictureUrl } from './sources'
import { works } from './works'

/**
 * Simulates the servers from which all art sources deliver their pictures. The simulated account server answers the
 * searches. "/" shows all works as a page, "/works" lists them as JSON.
 */
export function startArtServer(): Promise<WebServer> {
  return startWebServer(async ({ path, query }) => {
    if (path === '/') return { body: pageOfAllWorks() }
    if (path === '/works') return { body: works, headers: readableByPages }
    return createPictureAnswer(new URL(`${path}?${query.toString()}`, 'http://127.0.0.1'))
  })
}

/** The answer to a request for a picture. Only the path and the query of the address matter, not its host. */
export async function createPictureAnswer(address: URL): Promise<Answer> {
  const wanted = parsePictureUrl(address)
  if (!wanted) return { status: 404, body: 'No such picture' }
  return {
    body: await renderWork(wanted.work, wanted),
    headers: {
      ...readableByPages,
      'Content-Type': 'image/jpeg',
      'Cache-Control': 'public, max-age=31536000',
    },
  }
}

function pageOfAllWorks(): string {
  const frames = works.map(
    ({ id, title, artist, year, width, height }) =>
      `<figure><img loading="lazy" src="/works/${id}.jpg?h=320" height="320" width="${Math.round((320 * width) / height)}" alt="">` +
      `<figcaption>${title}<br>${artist.name}, ${year}</figcaption></figure>`,
  )
  return `<!doctype html><meta charset="utf-8"><title>Simulated art</title>
<style>body{background:#1a1f28;color:#f3efe6;font:14px sans-serif;display:flex;flex-wrap:wrap;gap:24px;padding:24px}
figure{margin:0}figcaption{padding-top:6px}</style>${frames.join('\n')}`
}

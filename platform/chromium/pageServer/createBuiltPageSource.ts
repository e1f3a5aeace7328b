import { readdirSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { PageSource } from './pageServer'
import { contentTypeOf } from './sendFile'

/**
 * The page that `npm run build` has made. Its files are read at the start and kept in memory: if the user updates the
 * source code while Orvella is running, the next build deletes them. The new page might not work with the running host.
 */
export function createBuiltPageSource(folder: string): PageSource {
  const html = readFile(join(folder, 'index.html'), 'utf8')
  const assets = new Map(
    readdirSync(join(folder, 'assets')).map((name) => [
      `/assets/${name}`,
      readFile(join(folder, 'assets', name)),
    ]),
  )
  return {
    html: () => html,
    async serve(request, response) {
      const { pathname } = new URL(request.url ?? '/', 'http://127.0.0.1')
      const content = await assets.get(pathname)
      if (!content) return void response.writeHead(404).end()
      response.writeHead(200, {
        // Browsers can cache these files forever, because their names change with their content.
        'cache-control': 'max-age=31536000, immutable',
        'content-type': contentTypeOf(pathname),
        'content-length': content.length,
        'x-content-type-options': 'nosniff',
      })
      response.end(content)
    },
  }
}

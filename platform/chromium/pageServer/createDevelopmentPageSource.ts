import { readFile } from 'node:fs/promises'
import { Server } from 'node:http'
import { join } from 'node:path'
import type { PageSource } from './pageServer'

/** The page for development: it shows changes to its code at once. */
export async function createDevelopmentPageSource(checkout: string): Promise<PageSource> {
  const { createServer } = await import('vite')
  // Vite needs a server for its web sockets. This server never listens: Orvella's own server accepts the sockets and
  // passes them on.
  const sockets = new Server()
  const vite = await createServer({
    configFile: join(checkout, 'vite.config.ts'),
    root: join(checkout, 'ui'),
    appType: 'custom',
    server: { middlewareMode: true, hmr: { server: sockets } },
  })
  return {
    allowsInlineScripts: true,
    html: async (path) => {
      const folder = path.startsWith('/samples/') ? 'samples' : ''
      return vite.transformIndexHtml(path, await readFile(join(checkout, 'ui', folder, 'index.html'), 'utf8'))
    },
    serve: (request, response) =>
      new Promise((resolve) => {
        response.on('close', resolve)
        vite.middlewares(request, response, () => response.writeHead(404).end())
      }),
    upgrade: (request, socket, head) => sockets.emit('upgrade', request, socket, head),
  }
}

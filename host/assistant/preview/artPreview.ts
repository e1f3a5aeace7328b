import { createHash } from 'node:crypto'
import { allArtSources, artSources } from '../../../shared/artwork/artSources'
import page from './page.html?raw'

const mimeType = 'text/html;profile=mcp-app'

const sourceNames = {
  ...Object.fromEntries(allArtSources.map((source) => [source, artSources[source].name])),
  cleveland: 'Cleveland Museum of Art',
}
const filledPage = page.replace('sourceNames = {}', () => `sourceNames = ${JSON.stringify(sourceNames)}`)

/** AI apps cache the page by its address, so the address changes with the page's content. */
export const ART_PREVIEW_URI = `ui://orvella/art-preview-${createHash('sha256').update(filledPage).digest('hex').slice(0, 10)}`

export interface ArtPreviewResource {
  resource: { uri: string; name: string; description: string; mimeType: string }
  content: { uri: string; mimeType: string; text: string; _meta: object }
}

/** The page that AI apps can show above an assistant's reply, with thumbnails of the art that a tool has returned. */
export const artPreviewPage = (): ArtPreviewResource => ({
  resource: {
    uri: ART_PREVIEW_URI,
    name: 'art_preview',
    description: 'Thumbnails of the artworks a tool found or would change',
    mimeType,
  },
  content: {
    uri: ART_PREVIEW_URI,
    mimeType,
    text: filledPage,
    _meta: {
      ui: {
        csp: { resourceDomains: ['https://fonts.googleapis.com', 'https://fonts.gstatic.com'] },
        prefersBorder: true,
      },
    },
  },
})

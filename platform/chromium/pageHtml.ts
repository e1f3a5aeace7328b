import { randomBytes } from 'node:crypto'

/** What a window shows before its page is there. */
export const darkPage = '<!doctype html><title>Orvella</title><body style="background:#1a1f28">'

/** Ends such a page. Its address is left behind, in the history too. */
export const leadOnTo = (address: string): string =>
  `<script>location.replace(${JSON.stringify(address).replaceAll('<', '\\u003c')})</script>`

/** For a dialog that has no other window to lie over. It looks as it would over the real page. */
export function questionPage(html: string): string {
  const styles = html.match(/<link rel="stylesheet"[^>]*>/g) ?? []
  return `<!doctype html><html><head>${styles.join('')}</head><body style="background:#1a1f28"></body></html>`
}

export const newNonce = (): string => randomBytes(12).toString('base64url')

/**
 * Pictures and catalogues come from many places; scripts only from here. Without a nonce, scripts within the page
 * are allowed, as a page that is built while it is written needs them.
 */
export function contentPolicy(origin: string, nonce: string | null, loopbackOnly: boolean): string {
  const places = `${loopbackOnly ? '' : 'https: '}http://127.0.0.1:* http://localhost:* data: blob:`
  const scripts = nonce ? `'nonce-${nonce}'` : "'unsafe-inline'"
  return [
    "default-src 'self'",
    `script-src 'self' ${scripts}`,
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    loopbackOnly ? `img-src 'self' ${places}` : 'img-src * data: blob:',
    `connect-src 'self' ${origin.replace('http', 'ws')} ${places}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ')
}

/** Puts what the page must know before its first line, and the layer of menus and dialogs, into its head. */
export function fillPage(
  html: string,
  { nonce, title, values }: { nonce: string; title: string; values: Record<string, unknown> },
): string {
  // A text among the values must not end the script.
  const json = JSON.stringify(values).replaceAll('<', '\\u003c')
  return html.replace(
    '<head>',
    () =>
      `<head><title>${escape(title)}</title>` +
      `<script nonce="${nonce}">window.hostValues=${json}</script>` +
      `<script nonce="${nonce}" src="/layer.js"></script>`,
  )
}

const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

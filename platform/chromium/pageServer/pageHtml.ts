import { randomBytes } from 'node:crypto'

/** Shown in a new window until the real page is ready. */
export const darkPage = '<!doctype html><title>Orvella</title><body style="background:#1a1f28">'

/**
 * A script that redirects a page to `address`. It also removes the page's own address from the history, because that
 * address may contain the secret that gives access to Orvella's server.
 */
export const redirectScriptTag = (address: string): string =>
  `<script>location.replace(${JSON.stringify(address).replaceAll('<', '\\u003c')})</script>`

/** The page for a dialog in its own window. It has the real page's styles, so that the dialog looks the same. */
export function emptyPageWithStylesOf(html: string): string {
  const styles = html.match(/<link rel="stylesheet"[^>]*>/g) ?? []
  return `<!doctype html><html><head>${styles.join('')}</head><body style="background:#1a1f28"></body></html>`
}

export const newNonce = (): string => randomBytes(12).toString('base64url')

/**
 * Returns the page's content security policy. The page may load pictures and data from other servers, but scripts only
 * from this one. With `loopbackOnly`, the other servers must be on this computer. Without a nonce, inline scripts are
 * allowed, which the development page needs.
 */
export function contentSecurityPolicy(origin: string, nonce: string | null, loopbackOnly: boolean): string {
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

/** Keeps browsers in other languages from offering a translation, which would cover the top of the window. */
const noTranslation = '<meta name="google" content="notranslate">'

/**
 * Adds a title and two scripts to the page's head: the values that the page needs at the start, and the overlay that
 * draws menus and dialogs.
 */
export function withTitleAndScripts(
  html: string,
  { nonce, title, values }: { nonce: string; title: string; values: Record<string, unknown> },
): string {
  // Escapes "<", because a value that contains "</script>" would end the script.
  const json = JSON.stringify(values).replaceAll('<', '\\u003c')
  return html.replace(
    '<head>',
    () =>
      `<head><title>${escape(title)}</title>${noTranslation}` +
      `<script nonce="${nonce}">window.hostValues=${json}</script>` +
      `<script nonce="${nonce}" src="/overlay.js"></script>`,
  )
}

const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

import type { Desktop } from '../../platform/desktop'

const WEB = new Set(['http:', 'https:'])
const CHOSEN = new Set([...WEB, 'mailto:', 'cursor:', 'vscode:'])

/** Opens one of Orvella's own links in another application, such as the browser or an AI app. */
export const openWebMailOrEditorLink = (desktop: Pick<Desktop, 'openExternal'>, url: string): Promise<void> =>
  openIfAllowed(desktop, url, CHOSEN)

/**
 * Opens a link on one of Orvella's screens. Such links come from the internet, for example from photographers'
 * profiles, so only websites are allowed. Links of other kinds could open a file or install something in another
 * program.
 */
export const openWebsite = (desktop: Pick<Desktop, 'openExternal'>, url: string): Promise<void> =>
  openIfAllowed(desktop, url, WEB)

async function openIfAllowed(
  desktop: Pick<Desktop, 'openExternal'>,
  url: string,
  allowed: ReadonlySet<string>,
): Promise<void> {
  if (!URL.canParse(url) || !allowed.has(new URL(url).protocol)) {
    throw new Error("Orvella can't open this kind of link.")
  }
  await desktop.openExternal(url)
}

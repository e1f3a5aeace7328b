import type { Desktop } from '../../platform/desktop'

const OPENED = new Set(['http:', 'https:', 'mailto:', 'cursor:', 'vscode:'])

/**
 * Opens a link in another application, such as the browser. Some links come from the internet, for example from
 * photographers' profiles, so only the kinds in `OPENED` are allowed. Links of other kinds could open a file or start
 * any program.
 */
export async function openOutside(desktop: Pick<Desktop, 'openExternal'>, url: string): Promise<void> {
  if (!URL.canParse(url) || !OPENED.has(new URL(url).protocol)) {
    throw new Error("Orvella can't open this kind of link.")
  }
  await desktop.openExternal(url)
}

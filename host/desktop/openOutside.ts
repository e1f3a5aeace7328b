import type { Desktop } from '../../platform/desktop'

const OPENED = new Set(['http:', 'https:', 'mailto:', 'cursor:', 'vscode:'])

/** Some addresses come from strangers' profiles: anything that could run or read a file here is refused. */
export async function openOutside(desktop: Pick<Desktop, 'openExternal'>, url: string): Promise<void> {
  if (!URL.canParse(url) || !OPENED.has(new URL(url).protocol)) {
    throw new Error("Orvella can't open this kind of link.")
  }
  await desktop.openExternal(url)
}

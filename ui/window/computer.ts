/** The computer that this window runs on, as the host knows it; a page without a host asks its browser. */
export const isMac = () =>
  (window.hostValues?.platform ?? navigator.platform).match(/^(darwin|mac)/i) !== null

export const hasWindowButtonsInside = () => window.hostValues?.windowButtonsInside ?? false

/** A path as people write it, with "~" for their own folder. */
export function readablePath(path: string): string {
  const home = window.hostValues?.homeFolder
  const inside = home && path.startsWith(home) ? path.slice(home.length) : null
  return inside !== null && /^([\\/]|$)/.test(inside) ? `~${inside}` : path
}

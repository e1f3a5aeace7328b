/** Whether the system draws the window's buttons over the page, as macOS does. */
export const hasWindowButtonsInside = () => window.hostValues?.windowButtonsInside ?? false

/** Replaces the user's home folder by "~" in a path that is shown. */
export function shortenHomePath(path: string): string {
  const home = window.hostValues?.homeFolder
  const inside = home && path.startsWith(home) ? path.slice(home.length) : null
  return inside !== null && /^([\\/]|$)/.test(inside) ? `~${inside}` : path
}

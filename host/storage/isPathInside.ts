import { isAbsolute, relative, sep } from 'node:path'

/** Whether a path is the folder itself or inside it. False for values that aren't strings. */
export function isPathInside(folder: string, path: unknown): path is string {
  if (typeof path !== 'string') return false
  // A shortcut for the usual case, because `relative` is slow for long lists of files.
  if (path.startsWith(folder + sep) && !path.includes('..')) return true
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

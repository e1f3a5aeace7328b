import { isAbsolute, relative, sep } from 'node:path'

/** Whether a path is the folder itself or lies in it; false for anything that is no path. */
export function isPathInside(folder: string, path: unknown): path is string {
  if (typeof path !== 'string') return false
  // Taking paths apart is slow for whole lists of files.
  if (path.startsWith(folder + sep) && !path.includes('..')) return true
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

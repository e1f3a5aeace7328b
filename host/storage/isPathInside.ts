import { isAbsolute, relative, sep } from 'node:path'

/** Whether the path is the folder itself or lies in it. */
export function isPathInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/**
 * The data folder of a store build, which runs in a sandbox. The folder's path is the start of `downloadsPath`. Returns
 * an empty text for other builds.
 */
export function sandboxDataFolder(downloadsPath: string): string {
  const end = downloadsPath.indexOf('/Data/')
  return end < 0 ? '' : downloadsPath.slice(0, end + '/Data'.length)
}

export function isSameOrInsideFolder(path: string | null | undefined, folder: string): boolean {
  if (!path?.trim() || !folder.trim()) return false
  return path === folder || path.startsWith(`${folder}/`)
}

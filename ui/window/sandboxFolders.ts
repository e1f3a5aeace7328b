/** The folder of a store build's own data, as the path of its Downloads folder betrays it; else an empty text. */
export function containerDataRoot(downloadsPath: string): string {
  const end = downloadsPath.indexOf('/Data/')
  return end < 0 ? '' : downloadsPath.slice(0, end + '/Data'.length)
}

export function isSameOrInsideFolder(path: string | null | undefined, folder: string): boolean {
  if (!path?.trim() || !folder.trim()) return false
  return path === folder || path.startsWith(`${folder}/`)
}

/** The data folder inside the sandbox of a store build, taken from the path of Downloads. Empty without a sandbox. */
export function containerDataRoot(downloadsPath: string): string {
  const end = downloadsPath.indexOf('/Data/')
  return end < 0 ? '' : downloadsPath.slice(0, end + '/Data'.length)
}

export function isSameOrInsideFolder(path: string | null | undefined, folder: string): boolean {
  if (!path?.trim() || !folder.trim()) return false
  return path === folder || path.startsWith(`${folder}/`)
}

/**
 * The data folder of a build for the Mac App Store, which runs in a sandbox. Its path is the part of `downloadsPath` up
 * to "/Data". Returns an empty text if there is no such part.
 */
export function sandboxDataFolderOrEmpty(downloadsPath: string): string {
  const end = downloadsPath.indexOf('/Data/')
  return end < 0 ? '' : downloadsPath.slice(0, end + '/Data'.length)
}

/** Only for paths on macOS, because it expects "/" between folders. */
export function isSameOrInsideFolder(path: string | null | undefined, folder: string): boolean {
  if (!path?.trim() || !folder.trim()) return false
  return path === folder || path.startsWith(`${folder}/`)
}

import { mkdirSync, readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Moves all that is in a folder into another one. Windows can't rename a folder while a program in it is running, for
 * example the connector that an AI app has started, but it can rename the program's file. If a file can't be moved, all
 * are moved back.
 */
export function moveContents(from: string, to: string, rename = renameSync): void {
  const moved: [from: string, to: string][] = []
  const move = (source: string, target: string) => {
    mkdirSync(target, { recursive: true })
    for (const entry of readdirSync(source, { withFileTypes: true })) {
      const [path, place] = [join(source, entry.name), join(target, entry.name)]
      try {
        rename(path, place)
        moved.push([path, place])
      } catch (error) {
        if (!entry.isDirectory()) throw error
        move(path, place)
      }
    }
  }
  try {
    move(from, to)
  } catch (error) {
    for (const [path, place] of moved.reverse()) {
      try {
        rename(place, path)
      } catch {
        // A virus scanner may just be reading this file. The others still have to go back, and the caller tries again.
      }
    }
    throw error
  }
}

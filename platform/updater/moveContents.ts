import { mkdirSync, readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Moves everything in a folder into another one. Unlike renaming the folder, this works on Windows while a program in
 * it is running, such as the adapter that an AI app has started. If a file can't be moved, all files are moved back.
 * Files and subfolders of `from` stay there if `shouldMove` returns false for their names.
 */
export function moveContents(
  from: string,
  to: string,
  rename = renameSync,
  shouldMove: (name: string) => boolean = () => true,
): void {
  const moved: [from: string, to: string][] = []
  const move = (source: string, target: string) => {
    mkdirSync(target, { recursive: true })
    const entries = readdirSync(source, { withFileTypes: true })
    for (const entry of entries.filter(({ name }) => source !== from || shouldMove(name))) {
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
        // This file can't be moved back now, for example because a virus scanner is reading it. It stays in the new
        // folder. The caller repeats the whole move, which then only has to move the other files.
      }
    }
    throw error
  }
}

import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const foldersOnPath = (env: NodeJS.ProcessEnv) => (env.PATH ?? '').split(delimiter).filter(Boolean)

export function isOnPath(program: string, env = process.env): boolean {
  return foldersOnPath(env).some((folder) => isExecutableFile(join(folder, program)))
}

export function isExecutableFile(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    // Folders can have the right X_OK, too. For them, it means that they can be opened.
    return !statSync(path).isDirectory()
  } catch {
    return false
  }
}

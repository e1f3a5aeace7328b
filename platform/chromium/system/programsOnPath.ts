import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

export const foldersOnPath = (env: NodeJS.ProcessEnv) => (env.PATH ?? '').split(delimiter).filter(Boolean)

export function isOnPath(program: string, env = process.env): boolean {
  return foldersOnPath(env).some((folder) => isExecutable(join(folder, program)))
}

export function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

import { existsSync, realpathSync } from 'node:fs'
import { basename, dirname, isAbsolute, join } from 'node:path'
import { foldersOnPath } from './chromium/system/programsOnPath'

/** The path of the running Node.js, in a form that stays valid after an upgrade. */
export const stableNodePath = stableProgramPath(process.execPath)

/**
 * Returns the path with which a new Node.js process can be started. On a Mac, Homebrew deletes the running Node.js when
 * it installs a newer one. The new processes then run on the newer one.
 */
export const existingNodePath = (): string =>
  existsSync(process.execPath) ? process.execPath : stableNodePath

/**
 * Returns a path of a program that stays valid after an upgrade. The program's real folder often has the version in its
 * name, so this looks for the same program on the PATH, and at the path with which Orvella was started: when macOS
 * opens Orvella at login, the PATH lacks Homebrew's folder. If the program isn't there, the given path is returned.
 * Folders of fnm, a version manager for Node.js, are left out: they are deleted when their shell ends.
 *
 * @internal
 */
export function stableProgramPath(program: string, env = process.env, startedAs = process.argv0): string {
  const real = realpathSync(program)
  const isSame = (path: string) => {
    try {
      return realpathSync(path) === real
    } catch {
      return false
    }
  }
  return (
    [...foldersOnPath(env), dirname(startedAs)]
      .filter((folder) => isAbsolute(folder) && !folder.includes('fnm_multishells'))
      .map((folder) => join(folder, basename(program)))
      .find(isSame) ?? program
  )
}

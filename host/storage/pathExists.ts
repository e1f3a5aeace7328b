import { access } from 'node:fs/promises'
import { hasCode } from '../../shared/errorCodes'

/** Also false if the system can't tell whether the path exists, for example because a network drive doesn't answer. */
export const pathExists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  )

/**
 * Throws if the system can't tell whether the path exists. Use this if something is deleted, moved or forgotten because
 * a file is missing.
 */
export async function isMissing(path: string): Promise<boolean> {
  try {
    await access(path)
    return false
  } catch (error) {
    if (hasCode(error, 'ENOENT')) return true
    throw error
  }
}

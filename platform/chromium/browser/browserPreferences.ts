import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { readWithRetriesSync } from '../../busyFiles'

interface Preferences {
  credentials_enable_service?: boolean
  profile?: { password_manager_enabled?: boolean; password_manager_leak_detection?: boolean }
}

/**
 * Keeps the browser from asking "Save password?" after a sign-in, and "Change your password?" if it finds the password
 * in a list of stolen ones. There is no flag for this, only these settings in the profile, which the browser reads when
 * it starts.
 */
export function disablePasswordManager(profile: string): void {
  const file = join(profile, 'Default', 'Preferences')
  const before = readPreferences(file)
  const preferences: Preferences = {
    ...before,
    credentials_enable_service: false,
    profile: {
      ...before.profile,
      password_manager_enabled: false,
      password_manager_leak_detection: false,
    },
  }
  if (isDeepStrictEqual(preferences, before)) return
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
  writeFileSync(file, JSON.stringify(preferences))
}

/**
 * Returns the preferences in the file, or an empty object if the file is missing or damaged. The browser itself would
 * also replace a damaged file.
 */
function readPreferences(file: string): Preferences {
  try {
    return JSON.parse(readWithRetriesSync(file).toString()) as Preferences
  } catch {
    return {}
  }
}

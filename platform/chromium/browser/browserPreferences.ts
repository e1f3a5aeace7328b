import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { readWithRetriesSync } from '../../busyFiles'

interface Preferences {
  credentials_enable_service?: boolean
  profile?: { password_manager_enabled?: boolean }
}

/**
 * Keeps the browser from asking "Save password?" after a sign-in. There is no flag for this, only these two settings in
 * the profile, which the browser reads when it starts.
 */
export function disablePasswordManager(profile: string): void {
  const file = join(profile, 'Default', 'Preferences')
  const before = readPreferences(file)
  if (before.credentials_enable_service === false && before.profile?.password_manager_enabled === false)
    return
  const preferences: Preferences = {
    ...before,
    credentials_enable_service: false,
    profile: { ...before.profile, password_manager_enabled: false },
  }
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

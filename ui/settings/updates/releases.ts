import changelog from '../../../shared/changelog.json'
import { appVersion } from '../../window/appVersion'
import { compareVersions } from './versions'

export interface Release {
  version: string
  /** The calendar day, such as "2026-12-05". */
  date: string
  notes: { type: string; text: string }[]
}

/** What users are told about each release, in any order. */
export const changelogEntries: readonly Release[] = changelog

const lastSeenKey = 'whatsNew.lastSeenVersion'

export const releaseNoteTypeLabels: Record<string, string> = {
  new: 'New',
  improved: 'Improved',
  fixed: 'Fixed',
}

/** Up to the running version, the newest first. */
export const visibleReleases = (): Release[] =>
  changelogEntries
    .filter(({ version }) => compareVersions(version, appVersion) <= 0)
    .sort((one, other) => compareVersions(other.version, one.version))

export function readLastSeenVersion(): string | null {
  try {
    return localStorage.getItem(lastSeenKey)
  } catch {
    return null
  }
}

export function markWhatsNewSeen(): void {
  try {
    localStorage.setItem(lastSeenKey, appVersion)
  } catch {
    // Then the card comes once more at the next start.
  }
}

/** Once after an update, when there is something to tell about it. */
export function shouldShowWhatsNew(): boolean {
  const seen = readLastSeenVersion()
  if (seen && compareVersions(seen, appVersion) >= 0) return false
  return visibleReleases().some(({ version }) => version === appVersion)
}

/** In the user's own way of writing dates; null for a text that is none. */
export function formatReleaseDate(date: string): string | null {
  // With a time of day the text means this computer's own midnight, without it the one in Greenwich.
  const day = new Date(`${date}T00:00:00`)
  if (Number.isNaN(day.getTime())) return null
  return day.toLocaleDateString(undefined, { year: 'numeric', month: 'long', day: 'numeric' })
}

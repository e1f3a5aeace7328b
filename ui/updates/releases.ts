import changelog from '../../shared/changelog.json'
import { appVersion } from '../window/appVersion'
import { jsonStorage } from '../window/jsonStorage'

export interface Release {
  version: string
  /** The date without a time, such as "2026-12-05". */
  date: string
  notes: { type: string; text: string }[]
}

/** The release notes of all versions, in any order. */
export const changelogEntries: readonly Release[] = changelog

const lastSeenKey = 'whatsNew.lastSeenVersion'

export const releaseNoteTypeLabels: Record<string, string> = {
  new: 'New',
  improved: 'Improved',
  fixed: 'Fixed',
}

/**
 * Positive if the first version is newer, negative if the second one is. Missing and invalid parts count as 0.
 * @internal
 */
export function compareVersions(one: string, other: string): number {
  const parts = [one, other].map((version) => version.split('.').map((part) => Number(part) || 0))
  const [left = [], right = []] = parts
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

/** The releases up to the current version. The newest comes first. */
export const visibleReleases = (): Release[] =>
  changelogEntries
    .filter(({ version }) => compareVersions(version, appVersion) <= 0)
    .sort((one, other) => compareVersions(other.version, one.version))

export const markWhatsNewSeen = (): void => jsonStorage.setText(lastSeenKey, appVersion)

/** True if there are notes about the current version, and the user hasn't seen those of this or a later version. */
export function shouldShowWhatsNew(): boolean {
  const seen = jsonStorage.getText(lastSeenKey)
  if (seen && compareVersions(seen, appVersion) >= 0) return false
  return visibleReleases().some(({ version }) => version === appVersion)
}

/** Formats a date in the user's language. Null if the text isn't a date. */
export function formatReleaseDate(date: string): string | null {
  // Adds a time, so that the date is read in the local time zone. Otherwise, it would be read as UTC, which may be
  // another day.
  const day = new Date(`${date}T00:00:00`)
  if (Number.isNaN(day.getTime())) return null
  return day.toLocaleDateString(undefined, { year: 'numeric', month: 'long', day: 'numeric' })
}

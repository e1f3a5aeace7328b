import { dirname } from 'node:path'
import type { Desktop } from '../../platform/desktop'
import { isMacAppStore } from './storeBuild'

export interface UpdaterLocationIssue {
  code: 'move-to-applications-required'
  detail: string
  message: string
  bundlePath: string
  applicationsPath: string
  canMoveToApplications: boolean
}

type Place = Pick<
  Desktop,
  'platform' | 'buildKind' | 'paths' | 'canUpdateInItsFolder' | 'moveToApplicationsFolder'
>

const APPLICATIONS = '/Applications/'

/** The path of the running `.app` bundle. Its program is three levels below, in Contents/MacOS. */
const getAppBundlePath = ({ platform, paths }: Pick<Desktop, 'platform' | 'paths'>): string | null =>
  platform === 'darwin' ? dirname(dirname(dirname(paths.executable))) : null

/**
 * macOS can't update a copy of Orvella that runs outside /Applications. Returns an explanation for the user, or null if
 * this copy's place is no problem.
 */
export function getMacUpdaterLocationIssue(desktop: Place): UpdaterLocationIssue | null {
  const bundlePath = getAppBundlePath(desktop)
  if (!bundlePath || isMacAppStore(desktop) || desktop.buildKind === 'source') return null
  if (desktop.canUpdateInItsFolder() ?? bundlePath.startsWith(APPLICATIONS)) return null
  const detail = describePlace(bundlePath)
  return {
    code: 'move-to-applications-required',
    detail,
    message: `Orvella is currently running from "${bundlePath}" instead of /Applications. ${detail} Open /Applications/Orvella.app and try again, or move this copy to Applications first.`,
    bundlePath,
    applicationsPath: `${APPLICATIONS}Orvella.app`,
    canMoveToApplications: desktop.moveToApplicationsFolder !== null,
  }
}

function describePlace(bundlePath: string): string {
  if (bundlePath.includes('/AppTranslocation/')) {
    return 'macOS is running a translocated, read-only copy of the app.'
  }
  if (bundlePath.startsWith('/Volumes/')) return 'The app is currently running from a mounted disk image.'
  return 'The running app bundle is not in /Applications.'
}

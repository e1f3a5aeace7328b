import type { MenuItem } from '../../../platform/desktop'
import type { Schedule } from '../../../shared/bridge/automations'
import type { SavedTv } from '../../../shared/bridge/settings'
import {
  describeTrayScheduleAction,
  formatScheduleTrayLabel,
  getScheduleTargetTrayState,
  type IsConnected,
  type PrimaryTvTrayState,
} from './texts'
import { formatScheduleTrayTiming } from './timing'

/** The data that the menu shows, read when the menu opens. */
export interface TraySnapshot {
  schedules: Schedule[]
  isSignedIn: boolean
  savedTvs: SavedTv[]
  primaryTv: PrimaryTvTrayState
  isConnected: IsConnected
  /** True for a build from an app store. Its menu has no command to check for updates, because the store updates it. */
  isStoreBuild: boolean
}

export interface TrayCommands {
  runNow(schedule: Schedule): void
  enableArtMode(): void
  togglePower(): void
  open(): void
  checkForUpdates(): void
  quit(): void
}

const TRAY_SCHEDULE_LIMIT = 6
const separator: MenuItem = { type: 'separator' }

export function trayMenu(snapshot: TraySnapshot, commands: TrayCommands): MenuItem[] {
  const { schedules, isSignedIn, isStoreBuild } = snapshot
  return [
    ...(isSignedIn || schedules.length > 0 ? automationsAndTv(snapshot, commands) : []),
    { label: 'Open Orvella', click: commands.open },
    ...(isStoreBuild ? [] : [{ label: '↻ Check for Updates...', click: commands.checkForUpdates }]),
    separator,
    { label: '⏻ Quit', click: commands.quit },
  ]
}

function automationsAndTv(snapshot: TraySnapshot, commands: TrayCommands): MenuItem[] {
  const { isConnected: enabled, statusLabel } = snapshot.primaryTv
  const automations = snapshot.schedules
    .filter(isActive)
    .slice(0, TRAY_SCHEDULE_LIMIT)
    .flatMap((schedule) => buildTrayScheduleMenuItem(schedule, snapshot, commands) ?? [])
  return [
    text('Automations'),
    ...(automations.length > 0 ? automations : [text('No active automations')]),
    separator,
    text('TV Actions'),
    text(statusLabel),
    { label: 'Enable Art Mode', enabled, click: commands.enableArtMode },
    { label: 'Toggle Power', enabled, click: commands.togglePower },
    separator,
  ]
}

/** Null for a broken record, so that one bad automation doesn't remove the whole menu. */
function buildTrayScheduleMenuItem(
  schedule: Schedule,
  { savedTvs, primaryTv, isConnected }: TraySnapshot,
  commands: TrayCommands,
): MenuItem | null {
  try {
    const target = getScheduleTargetTrayState(schedule, savedTvs, primaryTv, isConnected)
    return {
      label: formatScheduleTrayLabel(schedule),
      submenu: [
        text(target.statusLabel),
        separator,
        text(formatScheduleTrayTiming(schedule)),
        text(describeTrayScheduleAction(schedule.action)),
        separator,
        { label: 'Run Now', enabled: target.isConnected, click: () => commands.runNow(schedule) },
      ],
    }
  } catch (error) {
    console.warn('[Tray] An automation could not be listed:', error)
    return null
  }
}

const isActive = ({ enabled, runType, completedAt }: Schedule): boolean =>
  enabled && !(runType === 'one-time' && completedAt)

const text = (label: string): MenuItem => ({ label, enabled: false })

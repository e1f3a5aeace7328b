/*
 * Builds the tray's menu from a snapshot of the data and a set of commands. It reads nothing from
 * the host itself, so the caller has to collect the data first and build a new menu when the data
 * changes. Automations and TV commands appear for a signed-in user or if there is any automation,
 * and the general items follow them.
 */
import type { MenuItem } from '../../../platform/desktop'
import type { Automation } from '../../../shared/bridge/automations'
import type { SavedTv } from '../../../shared/bridge/settings'
import {
  describeAction,
  trayLabelOf,
  automationTargetStatus,
  type IsConnected,
  type PrimaryTvTrayState,
} from './trayTexts'
import { shortTimingText } from './shortTimingText'

/**
 * The state of the primary TV is already worked out here, while isConnected is a function, because
 * an automation may aim at any saved TV.
 */
export interface TraySnapshot {
  automations: Automation[]
  isSignedIn: boolean
  savedTvs: SavedTv[]
  primaryTv: PrimaryTvTrayState
  isConnected: IsConnected
  /**
   * True for a build from an app store. The menu then has no command to check for updates, because the store installs
   * them.
   */
  isStoreBuild: boolean
}

export interface TrayCommands {
  runNow(automation: Automation): void
  enableArtMode(): void
  togglePower(): void
  open(): void
  checkForUpdates(): void
  quit(): void
}

/**
 * Counted before the items are built, so a broken record uses up a place.
 */
const TRAY_SCHEDULE_LIMIT = 6
const separator: MenuItem = { type: 'separator' }

export function trayMenu(snapshot: TraySnapshot, commands: TrayCommands): MenuItem[] {
  const { automations, isSignedIn, isStoreBuild } = snapshot
  return [
    ...(isSignedIn || automations.length > 0 ? automationsAndTv(snapshot, commands) : []),
    { label: 'Open Orvella', click: commands.open },
    ...(isStoreBuild ? [] : [{ label: '↻ Check for Updates...', click: commands.checkForUpdates }]),
    separator,
    { label: '⏻ Quit', click: commands.quit },
  ]
}

function automationsAndTv(snapshot: TraySnapshot, commands: TrayCommands): MenuItem[] {
  // Both TV commands are enabled only while the primary TV is connected.
  const { isConnected: enabled, statusLabel } = snapshot.primaryTv
  const automations = snapshot.automations
    .filter(isActive)
    .slice(0, TRAY_SCHEDULE_LIMIT)
    .flatMap((automation) => automationMenuItem(automation, snapshot, commands) ?? [])
  return [
    textItem('Automations'),
    ...(automations.length > 0 ? automations : [textItem('No active automations')]),
    separator,
    textItem('TV Actions'),
    textItem(statusLabel),
    { label: 'Enable Art Mode', enabled, click: commands.enableArtMode },
    { label: 'Toggle Power', enabled, click: commands.togglePower },
    separator,
  ]
}

/** Null for a broken record, so that one bad automation doesn't remove the whole menu. */
function automationMenuItem(
  automation: Automation,
  { savedTvs, primaryTv, isConnected }: TraySnapshot,
  commands: TrayCommands,
): MenuItem | null {
  // Covers the texts of the target, the timing and the action, each of which may fail on an
  // incomplete record.
  try {
    const target = automationTargetStatus(automation, savedTvs, primaryTv, isConnected)
    return {
      label: trayLabelOf(automation),
      submenu: [
        textItem(target.statusLabel),
        separator,
        textItem(shortTimingText(automation)),
        textItem(describeAction(automation.action)),
        separator,
        { label: 'Run Now', enabled: target.canRun, click: () => commands.runNow(automation) },
      ],
    }
  } catch (error) {
    console.warn('[Tray] An automation could not be listed:', error)
    return null
  }
}

/**
 * A one-time automation is over once it has a completion time. A recurring one stays in the list.
 */
const isActive = ({ enabled, runType, completedAt }: Automation): boolean =>
  enabled && !(runType === 'one-time' && completedAt)

/**
 * Disabled, because it only informs and has no command to run.
 */
const textItem = (label: string): MenuItem => ({ label, enabled: false })

import type { Schedule } from '../../shared/bridge/automations'
import type { Host } from '../host'
import { getDialogIcon } from './dialogIcon'

/** The state of quitting. The first request may ask the user; if they agree, a second request quits without asking. */
export interface Quitting {
  /** True while the application is quitting. The user isn't asked again then. */
  isQuitting: boolean
  isQuitPromptInProgress: boolean
  /**
   * True while the main window replaces the onboarding window. For a moment, there is no window, but the application
   * must not end.
   */
  isTransitioningWindows: boolean
}

export async function requestAppQuit(host: Host): Promise<void> {
  const { quitting } = host
  if (quitting.isQuitting || quitting.isQuitPromptInProgress) return
  quitting.isQuitPromptInProgress = true
  try {
    quitting.isQuitting = await confirmQuitWithSchedulesIfNeeded(host)
  } catch (error) {
    console.error('[Quit] Could not ask whether to quit:', error)
  } finally {
    quitting.isQuitPromptInProgress = false
  }
  if (quitting.isQuitting) host.desktop.quit()
}

async function confirmQuitWithSchedulesIfNeeded({ scheduler, desktop }: Host): Promise<boolean> {
  const schedules = await scheduler.getSchedulesSyncSnapshot().catch((error: unknown) => {
    console.error('[Quit] Could not read the automations:', error)
    return []
  })
  const { length } = getEnabledSchedulesForQuitPrompt(schedules)
  if (length === 0) return true

  const { response } = await desktop.showMessageBox({
    type: 'warning',
    title: 'Quit Orvella?',
    message: 'Active automations will stop running.',
    detail: quitPromptDetail(length),
    buttons: ['Cancel', 'Quit'],
    defaultId: 0,
    cancelId: 0,
    icon: getDialogIcon(desktop),
  })
  return response === 1
}

/** The automations that still have to run at a set time. They won't run if Orvella quits. */
function getEnabledSchedulesForQuitPrompt(schedules: Schedule[]): Schedule[] {
  return schedules.filter(
    ({ enabled, runType, completedAt }) =>
      enabled && runType !== 'manual' && !(runType === 'one-time' && completedAt),
  )
}

const quitPromptDetail = (count: number): string =>
  count === 1
    ? 'You have 1 active automation. If you quit Orvella completely, that automation will stop until the app is opened again.'
    : `You have ${count} active automations. If you quit Orvella completely, those automations will stop until the app is opened again.`

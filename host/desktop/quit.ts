import type { Schedule } from '../../shared/bridge/automations'
import type { Host } from '../host'
import { getDialogIcon } from './dialogIcon'

/** The state of quitting. The first request may ask the user; if they agree, a second request quits without asking. */
export interface Quitting {
  /** The user has confirmed, and the application is quitting. */
  isQuitting: boolean
  isQuitPromptInProgress: boolean
  /** The main window is replacing the onboarding window. Having no window for a moment must not end the application. */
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

/** The automations that would have run on their schedule. */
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

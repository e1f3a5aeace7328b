import type { DesktopPage } from '../../platform/desktop'
import type { Automation } from '../../shared/bridge/automations'
import type { Host } from '../host'
import { getDialogIcon } from './dialogIcon'

export interface Quitting {
  /** True while the application is quitting. Orvella then doesn't ask the user again whether to quit. */
  isQuitting: boolean
  isQuitPromptInProgress: boolean
  /** Pages with work that quitting would interrupt, such as sending pictures. */
  busyPages: WeakSet<DesktopPage>
}

export async function requestAppQuit(
  host: Pick<Host, 'collectionSyncRuns' | 'desktop' | 'quitting' | 'scheduler'>,
): Promise<void> {
  const { quitting } = host
  if (quitting.isQuitting || quitting.isQuitPromptInProgress) return
  quitting.isQuitPromptInProgress = true
  try {
    quitting.isQuitting = await confirmQuit(host)
  } catch (error) {
    console.error('[Quit] Could not ask whether to quit:', error)
  } finally {
    quitting.isQuitPromptInProgress = false
  }
  if (quitting.isQuitting) host.desktop.quit()
}

/**
 * Returns whether Orvella may quit. The user is only asked if this would stop automations, or interrupt work such as
 * sending pictures.
 */
async function confirmQuit(
  host: Pick<Host, 'collectionSyncRuns' | 'desktop' | 'quitting' | 'scheduler'>,
): Promise<boolean> {
  const automations = await host.scheduler.getAutomations().catch((error: unknown) => {
    console.error('[Quit] Could not read the automations:', error)
    return []
  })
  const { length } = automationsStoppedByQuitting(automations)
  const isBusy = hasUnfinishedWork(host)
  if (length === 0 && !isBusy) return true
  const details = [isBusy && workLost, length > 0 && quitPromptDetail(length)].filter(
    (detail) => detail !== false,
  )
  return ask(host, {
    title: 'Quit Orvella?',
    message: isBusy ? workUnderWay : 'Active automations will stop running.',
    detail: details.join('\n\n'),
    button: 'Quit',
  })
}

/**
 * Returns whether Orvella may restart to install an update. The user is only asked if this would interrupt work such as
 * sending pictures. Automations don't matter here, because they continue after the restart.
 */
export const confirmRestart = async (
  host: Pick<Host, 'collectionSyncRuns' | 'desktop' | 'quitting'>,
): Promise<boolean> =>
  !hasUnfinishedWork(host) ||
  ask(host, { title: 'Restart Orvella?', message: workUnderWay, detail: workLost, button: 'Restart' })

const workUnderWay = 'Orvella is still saving or sending pictures.'
const workLost = "The pictures that aren't finished yet will be missing."

const hasUnfinishedWork = ({
  desktop,
  quitting,
  collectionSyncRuns,
}: Pick<Host, 'collectionSyncRuns' | 'desktop' | 'quitting'>): boolean =>
  collectionSyncRuns.getActiveRun() !== null ||
  desktop.windows().some(({ page }) => page !== null && quitting.busyPages.has(page))

async function ask(
  { desktop }: Pick<Host, 'desktop'>,
  { button, ...texts }: { title: string; message: string; detail: string; button: string },
): Promise<boolean> {
  const { response } = await desktop.showMessageBox({
    type: 'warning',
    ...texts,
    buttons: ['Cancel', button],
    defaultId: 0,
    cancelId: 0,
    icon: getDialogIcon(desktop),
  })
  return response === 1
}

function automationsStoppedByQuitting(automations: Automation[]): Automation[] {
  return automations.filter(
    ({ enabled, runType, completedAt }) =>
      enabled && runType !== 'manual' && !(runType === 'one-time' && completedAt),
  )
}

const quitPromptDetail = (count: number): string =>
  count === 1
    ? 'You have 1 active automation. If you quit Orvella completely, that automation will stop until the app is opened again.'
    : `You have ${count} active automations. If you quit Orvella completely, those automations will stop until the app is opened again.`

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

type WorkingHost = Pick<Host, 'activeCollectionSync' | 'desktop' | 'library' | 'quitting'>

/** Quits Orvella. Asks the user first if this would stop automations or interrupt work. */
export async function requestAppQuit(host: WorkingHost & Pick<Host, 'scheduler'>): Promise<void> {
  const { desktop, quitting } = host
  if (quitting.isQuitting) return
  if (quitting.isQuitPromptInProgress) {
    // The question is already open, perhaps behind another window.
    desktop
      .windows()
      .find(({ visible }) => visible)
      ?.focus()
    return
  }
  quitting.isQuitPromptInProgress = true
  try {
    quitting.isQuitting = await confirmQuit(host)
  } catch (error) {
    console.error('[Quit] Could not ask whether to quit:', error)
  } finally {
    quitting.isQuitPromptInProgress = false
  }
  if (quitting.isQuitting) desktop.quit()
}

/**
 * Returns whether Orvella may quit. The user is only asked if this would stop automations, or interrupt work such as
 * sending pictures.
 */
async function confirmQuit(host: WorkingHost & Pick<Host, 'scheduler'>): Promise<boolean> {
  const automations = await host.scheduler.getAutomations().catch((error: unknown) => {
    console.error('[Quit] Could not read the automations:', error)
    return []
  })
  const { length } = automationsStoppedByQuitting(automations)
  const work = findUnfinishedWork(host)
  if (length === 0 && !work) return true
  const details = [work?.detail, length > 0 && quitPromptDetail(length)].filter(Boolean)
  return askUser(host, {
    title: 'Quit Orvella?',
    message: work?.message ?? 'Active automations will stop running.',
    detail: details.join('\n\n'),
    button: 'Quit',
  })
}

/**
 * Returns whether Orvella may restart to install an update. The user is only asked if this would interrupt work such as
 * sending pictures. Automations don't matter here, because they continue after the restart.
 */
export async function confirmRestartIfBusy(host: WorkingHost): Promise<boolean> {
  const work = findUnfinishedWork(host)
  return !work || askUser(host, { title: 'Restart Orvella?', ...work, button: 'Restart' })
}

/** True if quitting would interrupt work such as sending pictures. */
export const hasUnfinishedWork = (host: WorkingHost): boolean => findUnfinishedWork(host) !== null

/** What quitting would interrupt, and what would become of it. Null if there is no such work. */
function findUnfinishedWork({ desktop, quitting, activeCollectionSync, library }: WorkingHost) {
  if (library.isMoving) {
    return {
      message: 'Orvella is still moving your library.',
      detail: 'The library stays in its old folder if the move is interrupted.',
    }
  }
  const isBusy =
    activeCollectionSync.getActiveRun() !== null ||
    desktop.windows().some(({ page }) => page !== null && quitting.busyPages.has(page))
  if (!isBusy) return null
  return {
    message: 'Orvella is still saving or sending pictures.',
    detail: "The pictures that aren't finished yet will be missing.",
  }
}

async function askUser(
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

import { stepsOf } from '../../shared/automations/automationActions'
import type { Automation } from '../../shared/bridge/automations'
import { SerialQueue } from '../../shared/serialQueue'
import { loggableMessageOf } from '../storage/toLoggable'
import { tvKeyOf } from '../../shared/tvKeys'
import type { Host } from '../host'
import { RunCoordinator } from './runs/runCoordinator'
import { tvKeysOfAutomation } from './runs/automationTvs'
import { createAutomationExecutor } from './runs/automationExecutor'
import { forgetMissedSettings } from './runs/missedSettings'
import { waitUntilNoSyncRuns } from './steps/syncCollectionStep'
import { TvQueues } from './runs/tvQueues'
import type { AutomationField } from './account/owedAutomations'

/** Connects the scheduler with the rest of the host, and starts the timers of the automations. */
export async function startScheduler(host: Host): Promise<void> {
  const { scheduler, automations, accountDataSync, settings } = host
  settings.callWithTvsNowAndAfterEachSave((tvs) =>
    forgetMissedSettings(host, ({ tvKey }) => !tvs.some((tv) => tvKeyOf(tv) === tvKey)),
  )
  const syncsCollection = (automation?: Automation) =>
    stepsOf(automation?.action).some(({ type }) => type === 'sync-collection')
  const tvQueues = new TvQueues((automation) => tvKeysOfAutomation(host, automation))
  const syncTurns = new SerialQueue()
  const { sessionUser } = (await settings.getSettings()).auth
  await scheduler.initialize(createAutomationExecutor(host), sessionUser, {
    runWhenTvsAreFree: async (readAutomation, run) => {
      // Waits for the window, because TVs are connected only after the window has opened. Without this, automations
      // that were missed while the computer was off would run before their TVs are connected.
      await host.windows.opened
      const runWhenTvsAreFree = () => tvQueues.runWhenTvsAreFree(readAutomation, run)
      if (!syncsCollection(readAutomation())) return runWhenTvsAreFree()
      // Only one collection can be synced at a time, which can take an hour. The automation waits for its TVs only
      // after that, so that other automations can use them in the meantime.
      return syncTurns.run(async () => {
        await waitUntilNoSyncRuns(host)
        return runWhenTvsAreFree()
      })
    },
    runCoordinator: new RunCoordinator(host),
    onAccountRunEnded: (automation, patch) =>
      void automations.sendNowOrLater(automation, Object.keys(patch) as AutomationField[]),
    syncAfterMissedAccountRun: () =>
      void accountDataSync
        .syncAll()
        .catch((error: unknown) =>
          console.warn(`[Scheduler] A missed run waits for the account: ${loggableMessageOf(error)}`),
        ),
  })
}

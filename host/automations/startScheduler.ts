import { reasonOf } from '../account/reasonOf'
import type { Host } from '../host'
import { createActionExecutor } from './executeScheduledAction'
import type { ScheduleField } from '../account/owedAutomations'

/** Connects the scheduler with the rest of the host, and starts the timers of the automations. */
export async function startScheduler(host: Host): Promise<void> {
  const { scheduler, automations, accountState, settings } = host
  const execute = createActionExecutor(host)
  const { sessionUser } = (await settings.getSettings()).auth
  await scheduler.initialize(
    async (schedule, context) => {
      // Waits for the window, because TVs are connected only after it has opened. Automations that were missed while
      // the computer was off would otherwise run before that.
      await host.windows.opened
      return execute(schedule, context)
    },
    sessionUser,
    {
      onScheduleRunMetadataUpdated: (schedule, patch) =>
        void automations.tell(schedule, Object.keys(patch) as ScheduleField[]),
      onMissedAccountRun: () =>
        void accountState
          .hydrateAccountStateFromCloud()
          .catch((error: unknown) =>
            console.warn(`[Scheduler] A missed run waits for the account: ${reasonOf(error)}`),
          ),
    },
  )
}

import type { Host } from '../host'

/** Gives the scheduler what it needs of the rest of the host, and arms the automations. */
export async function startScheduler(host: Host): Promise<void> {
  const { sessionUser } = (await host.settings.getSettings()).auth
  await host.scheduler.initialize(
    async (schedule, context) => {
      // What was missed while the computer was off runs at once, but there is no TV connection without a window.
      await host.windows.opened
      try {
        return await host.executeScheduledAction(schedule, context)
      } finally {
        void host.tray.updateTrayContextMenu()
      }
    },
    sessionUser,
    {
      async onScheduleRunMetadataUpdated(schedule, patch) {
        if (schedule.storageScope !== 'account' || !host.account.hasAuthenticatedSession()) return
        await host.account.updateAutomationRuntime(schedule.id, patch)
      },
    },
  )
}

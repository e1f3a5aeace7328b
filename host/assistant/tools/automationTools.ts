import { deletesAllPhotosOnTv } from '../../../shared/automations/clearingTvs'
import type { ToolHandlers } from '../controlServer'
import { resultOrStillRunning } from './resultOrStillRunning'
import type { ToolContext } from './toolContext'

export const automationTools = (
  { invoke, askWindow }: ToolContext,
  answerWithinMs?: number,
): ToolHandlers => ({
  async list_automations() {
    const schedules = await invoke('scheduler.getSchedules')
    if (!Array.isArray(schedules) || schedules.length === 0) {
      return {
        automations: [],
        note: "No automations yet. They're created in Orvella's Automations screen.",
      }
    }
    // The window describes automations as on its Automations screen. If it can't, the assistant gets fewer details.
    const automations = await askWindow<unknown>('describeAutomations', { schedules }).catch(() =>
      schedules.map(({ id, name, enabled, lastRunAt }) => ({
        automation_id: id,
        name,
        enabled: enabled !== false,
        last_run: lastRunAt ?? null,
      })),
    )
    return { automations }
  },

  async run_automation({ automation_id, confirm }, chat) {
    const id = String(automation_id)
    const automation = (await invoke('scheduler.getSchedules')).find((one) => one.id === id)
    const clears = automation !== undefined && deletesAllPhotosOnTv(automation)
    // A confirmation counts once, and only after the AI app was told what it confirms.
    if (clears && !(chat.warnedOf.delete(id) && confirm === true)) {
      chat.warnedOf.add(id)
      const where = automation.targetTvName || 'the primary TV'
      return {
        ran: null,
        needs_confirmation: true,
        would_delete: `Everything in My Photos on ${where}, also photos that were sent from phones`,
        next_step: `Nothing has run. "${automation.name}" first deletes everything in My Photos on ${where}. This can't be undone. Tell the person, and only if they agree, call run_automation again with the same automation_id and confirm: true.`,
      }
    }
    const stillRunning = {
      ran: automation_id,
      still_running: true,
      note: 'It has started and is still running. list_automations says later whether it had a problem.',
    }
    const run = invoke('scheduler.runNow', id).then((result) => ({
      ran: automation_id,
      result: result ?? null,
    }))
    return resultOrStillRunning(run, stillRunning, answerWithinMs)
  },

  async set_automation_enabled({ automation_id, enabled }) {
    const isOn = Boolean(enabled)
    const updated = await invoke('scheduler.update', String(automation_id), { enabled: isOn })
    return {
      automation_id,
      name: updated?.name ?? null,
      enabled: updated?.enabled ?? isOn,
    }
  },
})

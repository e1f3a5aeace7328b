import type { ToolHandlers } from '../controlServer'
import type { ToolContext } from './toolContext'

export const automationTools = ({ invoke, askWindow }: ToolContext): ToolHandlers => ({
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

  async run_automation({ automation_id }) {
    const result = await invoke('scheduler.runNow', String(automation_id))
    return { ran: automation_id, result: result ?? null }
  },

  async set_automation_enabled({ automation_id, enabled }) {
    // Some assistants send `enabled` as a string.
    const isOn = Boolean(enabled) && String(enabled).toLowerCase() !== 'false'
    const updated = await invoke('scheduler.update', String(automation_id), { enabled: isOn })
    return {
      automation_id,
      name: updated?.name ?? null,
      enabled: updated?.enabled ?? isOn,
    }
  },
})

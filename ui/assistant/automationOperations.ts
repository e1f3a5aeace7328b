import type { Schedule } from '../../shared/bridge/automations'
import { describeAutomationAction, describeAutomationSchedule } from '../automations/automationSummaries'
import type { Operations } from './assistantRequests'
import { loadPickableCollections } from './whenReady'

export const automationOperations: Operations = {
  /** In the words of the automations screen. */
  async describeAutomations({ schedules }) {
    const collections = new Map((await loadPickableCollections()).map((one) => [String(one.id), one]))
    return ((schedules ?? []) as Schedule[]).map((schedule) => ({
      automation_id: schedule.id,
      name: schedule.name,
      enabled: schedule.enabled !== false,
      when: describeAutomationSchedule(schedule),
      does: describeAutomationAction(schedule, collections),
      last_run: schedule.lastRunAt ?? null,
    }))
  },
}

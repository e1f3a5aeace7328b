import type { LucideIcon } from 'lucide-react'
import { generalAutomationIcon, scheduleActionIcon } from '../../automations/scheduleActionIcon'

/** Scenes and sequences concern more than this TV, so they get no icon of their own beside its art. */
export const automationActionIcon = (type: string): LucideIcon =>
  type === 'show-scene' || type === 'sequence' ? generalAutomationIcon : scheduleActionIcon(type)

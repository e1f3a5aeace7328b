import type { LucideIcon } from 'lucide-react'
import { generalAutomationIcon, scheduleActionIcon } from '../../automations/scheduleActionIcon'

/** Scenes and sequences involve more than this TV, so they get the general automation icon. */
export const automationActionIcon = (type: string): LucideIcon =>
  type === 'show-scene' || type === 'sequence' ? generalAutomationIcon : scheduleActionIcon(type)

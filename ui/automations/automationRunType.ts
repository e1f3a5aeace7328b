import type { Automation } from '../../shared/bridge/automations'

type Timing = Partial<Pick<Automation, 'runType' | 'oneTimeAt' | 'cronExpression'>>

/**
 * Whether an automation runs by itself, and how often. If the record has no `runType`, it is derived from the other
 * fields.
 */
export const automationRunType = ({ runType, oneTimeAt, cronExpression }: Timing): Automation['runType'] =>
  runType || (oneTimeAt ? 'one-time' : cronExpression ? 'recurring' : 'manual')

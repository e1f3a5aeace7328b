import type { Schedule } from '../../shared/bridge/automations'

type Timing = Partial<Pick<Schedule, 'runType' | 'oneTimeAt' | 'cronExpression'>>

/** Whether an automation runs by itself, and how often. Earlier versions didn't store `runType`. */
export const automationRunType = ({ runType, oneTimeAt, cronExpression }: Timing): Schedule['runType'] =>
  runType || (oneTimeAt ? 'one-time' : cronExpression ? 'recurring' : 'manual')

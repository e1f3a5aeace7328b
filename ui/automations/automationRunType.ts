import type { Schedule } from '../../shared/bridge/automations'

type Timing = Partial<Pick<Schedule, 'runType' | 'oneTimeAt' | 'cronExpression'>>

/** Records of earlier versions don't say it. */
export const automationRunType = ({ runType, oneTimeAt, cronExpression }: Timing): Schedule['runType'] =>
  runType || (oneTimeAt ? 'one-time' : cronExpression ? 'recurring' : 'manual')

import type { Schedule } from '../../shared/bridge/automations'

/** Records of earlier versions don't say it. */
export const automationRunType = ({ runType, oneTimeAt, cronExpression }: Schedule): Schedule['runType'] =>
  runType || (oneTimeAt ? 'one-time' : cronExpression ? 'recurring' : 'manual')

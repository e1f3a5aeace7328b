import { showsOnlyScenes, stepsOf } from '../../../shared/automations/automationActions'
import { readTarget } from '../../../shared/automations/automationTarget'
import type { AutomationStep, Automation, AutomationAction } from '../../../shared/bridge/automations'
import type { SavedTv } from '../../../shared/bridge/settings'
import { findStepTypeDefinition } from '../../automations/steps/stepTypes'
import { shortTimingText } from './shortTimingText'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

export interface PrimaryTvTrayState {
  hasPrimaryTv: boolean
  tv: SavedTv | null
  isConnected: boolean
  statusLabel: string
}

interface AutomationTargetStatus {
  /** False only if the automation runs on a single TV that isn't connected. */
  canRun: boolean
  statusLabel: string
}

export type IsConnected = (tv: SavedTv) => boolean

export function trayLabelOf(automation: Automation): string {
  const { action, name, lastRunStatus } = automation
  const attention = lastRunStatus === 'failed' ? ' (needs attention)' : ''
  return `${findStepTypeDefinition(action)?.trayMark ?? '•'} ${name} · ${shortTimingText(automation)}${attention}`
}

export function describeAction(action: AutomationAction): string {
  if (action.type !== 'sequence') return describeStep(action)
  const [first, ...more] = stepsOf(action)
  return first && more.length > 0 ? `${describeStep(first)} + ${more.length} more` : 'Run automation'
}

const describeStep = (step: AutomationStep): string =>
  findStepTypeDefinition(step)?.trayText(step.params) ?? 'Run automation'

export function getPrimaryTvTrayState(tv: SavedTv | null, isConnected: IsConnected): PrimaryTvTrayState {
  if (!tv) return { hasPrimaryTv: false, tv, isConnected: false, statusLabel: 'Primary TV not set' }
  return {
    hasPrimaryTv: true,
    tv,
    isConnected: isConnected(tv),
    statusLabel: connectionLabel('Primary', tv, isConnected),
  }
}

/** Where an automation runs, and whether it can run now. */
export function automationTargetStatus(
  automation: Automation,
  savedTvs: readonly SavedTv[],
  primary: PrimaryTvTrayState,
  isConnected: IsConnected,
): AutomationTargetStatus {
  const target = readTarget(automation)
  // An automation on several TVs can always be started, because TVs that can't be reached don't stop it.
  if (target.kind === 'wall') return { canRun: true, statusLabel: `Runs on ${target.wallName || 'a wall'}` }
  if (target.kind === 'all') return { canRun: true, statusLabel: 'Runs on all TVs' }
  if (showsOnlyScenes(stepsOf(automation.action))) {
    return { canRun: true, statusLabel: "Runs on the scene's TVs" }
  }
  if (automation.targetType !== 'specific-tv') {
    return { canRun: primary.isConnected, statusLabel: primary.statusLabel }
  }

  const tv = savedTvs.find((saved) => tvKeyOf(saved) === automation.targetDeviceKey)
  if (tv) return { canRun: isConnected(tv), statusLabel: connectionLabel('Target', tv, isConnected) }
  const name = automation.targetTvName ? `: ${automation.targetTvName}` : ''
  return { canRun: false, statusLabel: `Target TV unavailable${name}` }
}

const connectionLabel = (role: 'Primary' | 'Target', tv: SavedTv, isConnected: IsConnected): string =>
  `${role} TV ${isConnected(tv) ? '' : 'not '}connected: ${tvNameOf(tv)}`

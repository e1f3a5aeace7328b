import { readTarget, SCENE_ACTION, stepsOf } from '../../../shared/automationActions'
import type { AutomationStep, Schedule, ScheduleAction } from '../../../shared/bridge/automations'
import type { SavedTv } from '../../../shared/bridge/settings'
import { buildTvDeviceKey, getTvDisplayName } from '../../tv/identity'
import { formatScheduleTrayTiming } from './timing'

export interface TrayTv {
  isConnected: boolean
  statusLabel: string
}

export interface PrimaryTvTrayState extends TrayTv {
  hasPrimaryTv: boolean
  tv: SavedTv | null
}

export type IsConnected = (tv: SavedTv) => boolean

const TYPE_MARKS: Partial<Record<ScheduleAction['type'], string>> = {
  'display-specific-artwork': '▣',
  'display-random-artwork': '✦',
  'sync-collection': '↻',
  'set-slideshow-status': '▤',
  'set-brightness': '☼',
  'set-color-temperature': '◐',
}

export const getTrayScheduleTypePrefix = (type: ScheduleAction['type']): string => TYPE_MARKS[type] ?? '•'

export function formatScheduleTrayLabel(schedule: Schedule, locale?: string): string {
  const { action, name, lastRunStatus } = schedule
  const attention = lastRunStatus === 'failed' ? ' (needs attention)' : ''
  return `${getTrayScheduleTypePrefix(action.type)} ${name} · ${formatScheduleTrayTiming(schedule, locale)}${attention}`
}

export function describeTrayScheduleAction(action: ScheduleAction): string {
  if (action.type !== 'sequence') return describeStep(action)
  const [first, ...more] = stepsOf(action)
  return first && more.length > 0 ? `${describeStep(first)} + ${more.length} more` : 'Run automation'
}

function describeStep(step: AutomationStep): string {
  switch (step.type) {
    case 'show-scene':
      return `Show ${step.params.sceneName || 'a scene'}`
    case 'set-slideshow-status': {
      const { mode } = step.params
      return mode === 'off' ? 'Turn slideshow off' : `Set slideshow to ${mode || 'shuffled'}`
    }
    case 'set-brightness':
      return `Set brightness to ${step.params.value}`
    case 'set-color-temperature': {
      const tone = Number(step.params.value) || 0
      return `Set color tone to ${tone > 0 ? '+' : ''}${tone}`
    }
    case 'display-specific-artwork': {
      const { artwork, collectionName } = step.params
      const what = artwork?.title || (collectionName ? 'artwork' : 'specific artwork')
      return `Show ${what}${collectionName ? ` from ${collectionName}` : ''}`
    }
    case 'display-random-artwork': {
      const { repeatBehavior } = step.params
      const suffix = repeatBehavior === 'fair-rotation' ? ' (fair rotation)' : ''
      return `Show random artwork${randomSource(step.params)}${suffix}`
    }
    case 'sync-collection':
      return `Sync ${step.params.collectionName || 'collection'}`
    default:
      return 'Run automation'
  }
}

type RandomArtwork = Extract<AutomationStep, { type: 'display-random-artwork' }>['params']

function randomSource({ randomSource: source, tvName, collectionNames = [] }: RandomArtwork): string {
  if (source === 'tv-tracking') return ` already on ${tvName || 'TV'}`
  const names = collectionNames.filter(Boolean)
  if (names.length === 0) return ''
  return ` from ${names.length === 1 ? names[0] : `${names.length} collections`}`
}

export function getPrimaryTvTrayState(tv: SavedTv | null, isConnected: IsConnected): PrimaryTvTrayState {
  if (!tv) return { hasPrimaryTv: false, tv, isConnected: false, statusLabel: 'Primary TV not set' }
  return { hasPrimaryTv: true, tv, ...stateOf('Primary', tv, isConnected(tv)) }
}

/** Where an automation runs, and whether it can run now. */
export function getScheduleTargetTrayState(
  schedule: Schedule,
  savedTvs: readonly SavedTv[],
  primary: TrayTv,
  isConnected: IsConnected,
): TrayTv {
  const target = readTarget(schedule)
  // These run on several TVs, and leave out those that are off.
  if (target.kind === 'wall')
    return { isConnected: true, statusLabel: `Runs on ${target.wallName || 'a wall'}` }
  if (target.kind === 'all') return { isConnected: true, statusLabel: 'Runs on all TVs' }
  const steps = stepsOf(schedule.action)
  if (steps.length > 0 && steps.every(({ type }) => type === SCENE_ACTION)) {
    return { isConnected: true, statusLabel: "Runs on the scene's TVs" }
  }
  if (schedule.targetType !== 'specific-tv') return primary

  const tv = savedTvs.find((saved) => buildTvDeviceKey(saved) === schedule.targetDeviceKey)
  if (tv) return stateOf('Target', tv, isConnected(tv))
  const name = schedule.targetTvName ? `: ${schedule.targetTvName}` : ''
  return { isConnected: false, statusLabel: `Target TV unavailable${name}` }
}

const stateOf = (role: 'Primary' | 'Target', tv: SavedTv, isConnected: boolean): TrayTv => ({
  isConnected,
  statusLabel: `${role} TV ${isConnected ? '' : 'not '}connected: ${getTvDisplayName(tv)}`,
})

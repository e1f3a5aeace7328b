import { readTarget, showsOnlyScenes, stepsOf } from '../../shared/automationActions'
import type { Automation } from '../../shared/bridge/automations'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { Host } from '../host'

/**
 * The TVs on which an automation works. A step that shows a scene uses the scene's TVs, and any other step uses the
 * automation's target.
 */
export function tvKeysOfAutomation(
  { settings, scenes }: Pick<Host, 'settings' | 'scenes'>,
  automation: Automation,
): TvKey[] {
  const { tv, walls } = settings.current()
  const steps = stepsOf(automation.action)
  const target = readTarget(automation)
  const ofTarget = () => {
    if (target.kind === 'tv') return [target.tvKey]
    if (target.kind === 'primary') return [tv.primaryTvKey]
    if (target.kind === 'all') return tv.selectedTVs.map(tvKeyOf)
    return (walls.find(({ id }) => id === target.wallId)?.panels ?? []).map(({ tvKey }) => tvKey)
  }
  const ofScenes = steps.flatMap((step) =>
    step.type === 'show-scene' ? (scenes.get(step.params.sceneId)?.items ?? []) : [],
  )
  const tvs = [...(showsOnlyScenes(steps) ? [] : ofTarget()), ...ofScenes.map(({ tvKey }) => tvKey)]
  return [...new Set(tvs)].filter((tv): tv is TvKey => Boolean(tv)).sort()
}

/**
 * Wakes and connects an automation's TVs. Resolves with true as soon as one of them is connected, and with false if
 * none can be reached.
 */
export const reachAnyTvOfAutomation = (
  host: Pick<Host, 'settings' | 'scenes' | 'pool'>,
  automation: Automation,
) =>
  Promise.any(tvKeysOfAutomation(host, automation).map((tv) => host.pool.reach(tv))).then(
    () => true,
    () => false,
  )

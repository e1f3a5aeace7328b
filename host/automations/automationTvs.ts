import { findTvsOfAutomation } from '../../shared/automationActions'
import type { Automation } from '../../shared/bridge/automations'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'
import type { Host } from '../host'

/** The TVs on which an automation works, in a fixed order. */
export function tvKeysOfAutomation(
  { settings, scenes }: Pick<Host, 'settings' | 'scenes'>,
  automation: Automation,
): TvKey[] {
  const { tv, walls } = settings.current()
  return findTvsOfAutomation(automation, {
    tvKeys: tv.selectedTVs.map(tvKeyOf),
    primaryTvKey: tv.primaryTvKey,
    walls,
    findScene: (id) => scenes.get(id),
  }).sort()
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

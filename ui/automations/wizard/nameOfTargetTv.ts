import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import type { WindowTv } from '../../window/savedTvs'
import type { AutomationFormState } from '../form/formState'

/**
 * The name of the TV on which the edited automation runs, or "each TV" for a wall or all TVs. Until the user has chosen
 * a TV, this is the primary TV's name. Null if there is no primary TV.
 */
export function nameOfTargetTv(
  { multiTarget, targetType, targetDeviceKey, targetTvName }: AutomationFormState,
  tvs: readonly WindowTv[],
  primaryTvName: string | null,
): string | null {
  if (multiTarget) return 'each TV'
  if (targetType !== 'specific-tv') return primaryTvName
  const tv = tvs.find((one) => tvKeyOf(one) === targetDeviceKey)
  return tv ? tvNameOf(tv) : targetTvName || 'Unavailable TV'
}

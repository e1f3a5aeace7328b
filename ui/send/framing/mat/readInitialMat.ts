import {
  createDefaultMatSettings,
  resolveInitialMatSettings,
  adaptLinkedMatToOrientation,
} from '../../../../shared/frameMatting'
import type { MatSettings, Orientation } from '../../../../shared/bridge/pictures'
import { hostBridge } from '../../../bridge'

/**
 * The mat settings with which a new picture opens: the user's default mat, or else the last mat that the user has used,
 * but switched off.
 */
export async function readInitialMat(orientationMode: Orientation): Promise<MatSettings> {
  try {
    const { mat } = await hostBridge.settings.get()
    return adaptLinkedMatToOrientation(resolveInitialMatSettings(mat, orientationMode), orientationMode)
  } catch (error) {
    console.warn('Failed to read the saved mats:', error)
    return createDefaultMatSettings(orientationMode)
  }
}

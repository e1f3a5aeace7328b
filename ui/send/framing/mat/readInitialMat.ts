import {
  createDefaultMatSettings,
  resolveInitialMatSettings,
  turnLinkedMat,
} from '../../../../shared/frameMatting'
import type { MatSettings, Orientation } from '../../../../shared/bridge/pictures'
import { hostBridge } from '../../../bridge'

/** The first mat settings for a new picture: the default mat, or the last used one, switched off. */
export async function readInitialMat(orientationMode: Orientation): Promise<MatSettings> {
  try {
    const { mat } = await hostBridge.settings.get()
    return turnLinkedMat(resolveInitialMatSettings(mat, orientationMode), orientationMode)
  } catch (error) {
    console.warn('Failed to read the saved mats:', error)
    return createDefaultMatSettings(orientationMode)
  }
}

import type { Artwork } from '../../../../shared/artwork'
import {
  createDefaultMatSettings,
  resolveInitialMatSettings,
  adaptLinkedMatToOrientation,
} from '../../../../shared/frameMatting'
import type { MatSettings, Orientation } from '../../../../shared/bridge/pictures'
import { hostBridge } from '../../../bridge'

/**
 * The mat settings with which a new picture opens: the user's default mat, or else the last mat that the user has used,
 * but switched off. The mat is also switched off for a picture whose file already contains a mat or a background.
 */
export async function readInitialMat(
  orientationMode: Orientation,
  image?: Pick<Artwork, 'pictureArea'>,
): Promise<MatSettings> {
  try {
    const { mat } = await hostBridge.settings.get()
    const initial = resolveInitialMatSettings(mat, orientationMode)
    const enabled = initial.enabled && !image?.pictureArea
    return adaptLinkedMatToOrientation({ ...initial, enabled }, orientationMode)
  } catch (error) {
    console.warn('Failed to read the saved mats:', error)
    return createDefaultMatSettings(orientationMode)
  }
}

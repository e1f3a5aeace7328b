import type { Artwork } from '../../shared/artwork'
import { stepsOf } from '../../shared/automations/automationActions'
import { getArtworkStableId } from '../../shared/automations/automationPictures'
import type { AutomationStep, AutomationAction } from '../../shared/bridge/automations'
import { hostBridge } from '../bridge'
import { makeArtworkSnapshot } from './form/makeArtworkSnapshot'

/**
 * Replaces a picture in all automations that were set up to show this specific picture. Call this when the user has
 * saved a new version of the picture.
 */
export async function replaceArtworkInAutomations(
  oldArtwork: Artwork,
  newArtwork: Artwork & { collectionId: string },
): Promise<void> {
  const id = getArtworkStableId(makeArtworkSnapshot(oldArtwork))
  const withNewArtwork = (step: AutomationStep): AutomationStep =>
    step.type === 'display-specific-artwork' && getArtworkStableId(step.params.artwork) === id
      ? { ...step, params: { ...step.params, artwork: makeArtworkSnapshot(newArtwork) } }
      : step
  for (const automation of await hostBridge.scheduler.getSchedules()) {
    const steps = stepsOf(automation.action)
    const next = steps.map(withNewArtwork)
    if (next.every((step, place) => step === steps[place])) continue
    const { action } = automation
    const changed =
      action.type === 'sequence' ? { ...action, params: { ...action.params, steps: next } } : next[0]
    await hostBridge.scheduler.update(automation.id, { action: changed as AutomationAction })
  }
}

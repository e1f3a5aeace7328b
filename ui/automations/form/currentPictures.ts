import type { AutomationStep } from '../../../shared/bridge/automations'
import { isLocalOnlyCollection } from '../../collections/libraryRecords'
import type { UserCollection } from '../../collections/userCollection'
import { buildAutomationStep, scheduleToFormState } from './scheduleRecord'

/** The collections whose pictures a step keeps. */
export const followedCollections = ({ type, params }: AutomationStep): string[] =>
  type === 'sync-collection'
    ? [String(params.collectionId)]
    : type === 'display-random-artwork' && params.randomSource !== 'tv-tracking'
      ? (params.collectionIds ?? []).map(String)
      : []

/** The step as the wizard would build it now; null when its collections aren't all there, with all their pictures. */
export function rebuildStep(
  step: AutomationStep,
  collections: ReadonlyMap<string, UserCollection>,
): AutomationStep | null {
  const ids = followedCollections(step)
  const isWhole = (id: string) => {
    const collection = collections.get(id)
    if (!collection) return false
    const isPartial = collection.imagesLoadFailed || collection.serverRowMissing
    return !isPartial || isLocalOnlyCollection(collection)
  }
  if (ids.length === 0 || !ids.every(isWhole)) return null
  return buildAutomationStep(scheduleToFormState({ action: step }), collections)
}

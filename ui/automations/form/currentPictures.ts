import type { AutomationStep } from '../../../shared/bridge/automations'
import { isLocalOnlyCollection } from '../../collections/libraryRecords'
import type { CollectionsById } from '../../collections/userCollection'
import { stepTypeOf } from '../stepTypes'
import { buildStep, readStep } from './stepFormState'

/** The ids of the collections whose pictures are stored in a step. */
export const followedCollections = (step: AutomationStep): string[] =>
  stepTypeOf(step)?.followedCollections?.(step.params) ?? []

/**
 * Returns the step with the pictures that its collections have now. Null if the step stores no pictures of collections,
 * or if a collection is missing or wasn't loaded completely. The run then uses the stored step.
 */
export function rebuildStep(step: AutomationStep, collections: CollectionsById): AutomationStep | null {
  const ids = followedCollections(step)
  const isWhole = (id: string) => {
    const collection = collections.get(id)
    if (!collection) return false
    const isPartial = collection.imagesLoadFailed || collection.serverRowMissing
    return !isPartial || isLocalOnlyCollection(collection)
  }
  if (ids.length === 0 || !ids.every(isWhole)) return null
  return buildStep(readStep(step), { collections })
}

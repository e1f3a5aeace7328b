import type { AutomationStep } from '../../../shared/bridge/automations'
import { isLocalOnlyCollection } from '../../collections/records/libraryRecords'
import { collectionsById, type CollectionsById, type UserCollection } from '../../collections/userCollection'
import { findStepTypeEntry } from '../stepTypes'
import { stepFromForm, stepFormFromAction } from './stepFormState'

/** The ids of the collections whose pictures are stored in a step. */
export const collectionIdsStoredInStep = (step: AutomationStep): string[] =>
  findStepTypeEntry(step)?.collectionsWithStoredPictures?.(step.params) ?? []

/**
 * Returns the step with the pictures that its collections have now. Deleted collections are left out. Returns null if
 * the step stores no pictures of collections, if all its collections were deleted, or if one of the remaining
 * collections wasn't loaded completely.
 */
export function stepWithCurrentPictures(
  step: AutomationStep,
  collections: CollectionsById,
): AutomationStep | null {
  const left = collectionIdsStoredInStep(step)
    .flatMap((id) => collections.get(id) ?? [])
    .filter(({ missingFromAccount }) => missingFromAccount !== 'deleted')
  const isWhole = (collection: UserCollection) =>
    isLocalOnlyCollection(collection) || !(collection.imagesLoadFailed || collection.serverRowMissing)
  if (left.length === 0 || !left.every(isWhole)) return null
  return stepFromForm(stepFormFromAction(step), { collections: collectionsById(left) })
}

import toast from 'react-hot-toast'
import type { UserCollection } from '../collections/userCollection'
import { getCollectionDisplayImageCount } from '../collections/collectionDisplayImages'
import { hostBridge } from '../bridge'
import { toUserMessage } from '../window/toUserMessage'
import type { Orientation } from '../../shared/bridge/pictures'
import { allSteps, type AutomationFormState, type StepFields } from './form/formState'
import {
  artworkOf,
  buildScheduleRecord,
  clearingUnchosen,
  collectionsById,
  withOfferedSpreads,
} from './form/scheduleRecord'

interface SaveContext {
  collections: readonly UserCollection[]
  orientationMode: Orientation
  primaryTvName: string | null
}

/** Stores a form, as a new automation or over an earlier one. Answers whether it is stored; if not, its user has read why. */
export async function saveAutomation(
  form: AutomationFormState,
  id: string | null,
  { collections, orientationMode, primaryTvName }: SaveContext,
): Promise<boolean> {
  const byId = collectionsById(collections)
  const problem =
    (!form.name.trim() && 'Give the automation a name') ||
    allSteps(form)
      .map((step) => problemOf(step, byId))
      .find(Boolean)
  if (problem) {
    toast.error(problem)
    return false
  }
  const record = buildScheduleRecord({ ...withOfferedSpreads(form), primaryTvName }, collections, {
    orientationMode,
  })
  try {
    if (id) await hostBridge.scheduler.update(id, { ...record, action: clearingUnchosen(record.action!) })
    else await hostBridge.scheduler.create(record)
    toast.success(id ? 'Automation updated' : 'Automation created')
    return true
  } catch (error) {
    console.error('Failed to save automation:', error)
    toast.error(toUserMessage(error, 'Failed to save automation'))
    return false
  }
}

/** What keeps a step from being saved, or null. Its collections may not have been loaded yet. */
function problemOf(step: StepFields, collections: ReadonlyMap<string, UserCollection>): string | null {
  switch (step.actionType) {
    case 'sync-collection':
      if (!step.collectionId) return 'Choose a collection to sync'
      return collections.has(step.collectionId) ? null : 'That collection is not available yet'
    case 'display-specific-artwork': {
      const collection = collections.get(step.selectedCollectionId)
      if (!step.selectedCollectionId) return 'Choose a collection first'
      if (!collection) return 'That collection is not available yet'
      if (!step.selectedArtworkId) return 'Choose the artwork to display'
      return artworkOf(step, collection) ? null : 'That artwork is not available yet'
    }
    case 'display-random-artwork': {
      if (step.randomSource === 'tv-tracking') return null
      if (step.selectedCollectionIds.length === 0) return 'Choose at least one collection'
      const chosen = step.selectedCollectionIds.flatMap((id) => collections.get(id) ?? [])
      if (chosen.length === 0) return 'Those collections are not available yet'
      return chosen.some(getCollectionDisplayImageCount) ? null : 'Choose collections that have saved artwork'
    }
    default:
      return null
  }
}

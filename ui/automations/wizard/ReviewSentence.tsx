import { useMemo } from 'react'
import { showsOnlyScenes } from '../../../shared/automations/automationActions'
import type { Automation } from '../../../shared/bridge/automations'
import type { Wall } from '../../../shared/bridge/settings'
import type { CollectionsById } from '../../collections/userCollection'
import type { WindowTv } from '../../window/savedTvs'
import { describeFormTiming, describeStepsForReview } from '../automationSummaries'
import type { AutomationFormState } from '../form/formState'
import { nameOfTargetTv } from './nameOfTargetTv'
import styles from './AutomationWizard.module.css'

interface ReviewSentenceProps {
  form: AutomationFormState
  /** The automation as it was when the wizard opened. Null for a new one. */
  stored: Automation | null
  collections: CollectionsById
  primaryTvName: string | null
  walls: readonly Wall[]
  tvs: readonly WindowTv[]
}

export function ReviewSentence(props: ReviewSentenceProps) {
  const { form, stored, collections, primaryTvName, tvs } = props
  const { steps } = form
  const tvName = nameOfTargetTv(form, tvs, primaryTvName)
  // Memoized, because describing the steps may count thousands of pictures, which is too slow at each key press.
  const action = useMemo(
    () => describeStepsForReview(steps, { collections, primaryTvName: tvName }),
    [steps, collections, tvName],
  )
  return (
    <p className={styles.review}>
      {form.name.trim() || 'Untitled automation'} will {action} {describeFormTiming(form, stored)} on{' '}
      {targetText(props)}.
    </p>
  )
}

function targetText({ form, primaryTvName, walls, tvs }: ReviewSentenceProps): string {
  const { steps, multiTarget, targetType } = form
  if (showsOnlyScenes(steps)) return "the scene's TVs"
  if (multiTarget?.kind === 'all') return 'all TVs'
  if (multiTarget?.kind === 'wall') {
    return (
      walls.find(({ id }) => id === multiTarget.wallId)?.name || multiTarget.wallName || 'Unavailable wall'
    )
  }
  const tvName = nameOfTargetTv(form, tvs, primaryTvName)
  if (!tvName) return 'Primary TV'
  return targetType === 'specific-tv' ? tvName : `Primary TV (${tvName})`
}

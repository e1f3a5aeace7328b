import type { Wall } from '../../../shared/bridge/settings'
import type { UserCollection } from '../../collections/userCollection'
import { tvDisplayName, tvKeyOf, type WindowTv } from '../../window/savedTvs'
import { describeFormScheduleForReview, describeStepForReview } from '../automationSummaries'
import { allSteps, type AutomationFormState } from '../form/formState'
import { artworkOf } from '../form/scheduleRecord'
import { showsScenesOnly } from './nextRules'
import styles from './SchedulerModal.module.css'

interface ReviewSentenceProps {
  form: AutomationFormState
  pool: readonly unknown[]
  collections: readonly UserCollection[]
  walls: readonly Wall[]
  tvs: readonly WindowTv[]
}

export function ReviewSentence(props: ReviewSentenceProps) {
  const { form } = props
  return (
    <p className={styles.review}>
      {form.name.trim() || 'Untitled automation'} will {actionOf(props)} {describeFormScheduleForReview(form)}{' '}
      on {targetOf(props)}.
    </p>
  )
}

function actionOf({ form, collections, pool }: ReviewSentenceProps): string {
  const steps = allSteps(form)
  if (steps.length > 1) return `run ${steps.length} steps`
  if (form.actionType === 'show-scene') return `show ${form.sceneName || 'a scene'}`
  const collection = collections.find(({ id }) => String(id) === form.selectedCollectionId)
  return describeStepForReview(form, collections, artworkOf(form, collection), pool, form.primaryTvName)
}

function targetOf({ form, walls, tvs }: ReviewSentenceProps): string {
  const { multiTarget, targetType, targetDeviceKey, targetTvName, primaryTvName } = form
  if (showsScenesOnly(form)) return "the scene's TVs"
  if (multiTarget?.kind === 'all') return 'all TVs'
  if (multiTarget?.kind === 'wall') {
    return (
      walls.find(({ id }) => id === multiTarget.wallId)?.name || multiTarget.wallName || 'Unavailable wall'
    )
  }
  if (targetType === 'specific-tv') {
    const tv = tvs.find((one) => tvKeyOf(one) === targetDeviceKey)
    return tv ? tvDisplayName(tv) : targetTvName || 'Unavailable TV'
  }
  return primaryTvName ? `Primary TV (${primaryTvName})` : 'Primary TV'
}

export interface StepProgressState {
  /** Heading while working, when no TV is named. */
  label?: string
  /** From 1. */
  current?: number
  total?: number
  step?: string
  complete?: boolean
  completeText?: string
  tvName?: string | null
  kind?: 'send' | 'save'
  /** Its presence means failure, also when it is empty. */
  error?: string | null
  /** Detail where nothing else is to be said. */
  hint?: string
  /** The TV had the picture before. */
  alreadyThere?: boolean
  /** In place of the heading that follows from the rest. */
  eyebrowText?: string | null
}

export interface StepProgressTexts {
  state: 'error' | 'done' | 'working'
  heading: string
  /** Without one, the heading stands in its place. */
  title: string | null
  detail: string
  /** How far it is, from 0 to 1; null while there is nothing to measure. */
  done: number | null
  /** For several pictures. */
  count: string | null
}

const SENDING_TO = /^(sending|uploading) to /i

/** What a progress card says. */
export function stepProgressTexts(progress: StepProgressState): StepProgressTexts {
  const { label = 'Processing', step = '', completeText = '', kind = 'send', hint = '' } = progress
  const { tvName = null, error = null, alreadyThere = false, eyebrowText } = progress
  const total = Math.max(0, progress.total ?? 0)
  const current = Math.min(Math.max(0, progress.current ?? 0), total || Infinity)
  const state = error !== null ? 'error' : progress.complete ? 'done' : 'working'
  const isDone = state === 'done'

  const ofTv = {
    error: "Couldn't send to",
    done: alreadyThere ? 'Already on' : 'Sent to',
    working: 'Sending to',
  }
  const alone = {
    error: 'Failed',
    done: completeText || (kind === 'save' ? 'Saved' : 'Done'),
    working: kind === 'save' ? 'Saving' : label,
  }
  const detail = {
    error: error || 'Make sure the TV is on and on the same network, then try again.',
    done: hint,
    // The heading says it already.
    working: step && !(tvName && SENDING_TO.test(step)) ? step : hint,
  }
  const isSeveral = total > 1
  const number = Math.max(1, Math.min(isDone ? total : current, total))
  return {
    state,
    heading: eyebrowText || (tvName ? ofTv : alone)[state],
    title: tvName || null,
    detail: detail[state],
    done: isDone ? 1 : isSeveral ? Math.max(0, current - 1) / total : null,
    count: isSeveral ? `${number} of ${total}` : null,
  }
}

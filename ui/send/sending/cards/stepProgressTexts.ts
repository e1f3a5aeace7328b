import { tvNameOf } from '../../../../shared/tvName'
import type { WindowTv } from '../../../window/savedTvs'

/** What the card says at each step of sending a picture. A step without a text leaves the previous one. */
export const stepTexts = {
  'single-send': {
    connect: 'Connecting...',
    copy: 'Preparing image...',
    download: 'Downloading image...',
    build: 'Building collage...',
    fit: 'Resizing for your Frame...',
    save: undefined,
    send: (tv: WindowTv) => `Transferring to ${tvNameOf(tv)}...`,
  },
  batch: {
    connect: 'Connecting...',
    copy: 'Preparing...',
    download: 'Downloading...',
    build: undefined,
    fit: 'Processing...',
    save: 'Saving...',
    send: () => 'Sending to TV...',
  },
}

/** The last step of a single picture. The card then counts as complete. */
export const COMPLETE = 'Complete!'

export interface StepProgressState {
  /** The heading while pictures are processed. Ignored if `tvName` is set or `kind` is "save". */
  label?: string
  /** The number of the current picture, starting at 1. */
  current?: number
  total?: number
  step?: string
  complete?: boolean
  completeText?: string
  tvName?: string | null
  kind?: 'send' | 'save'
  /** Why the work failed. Null if nothing has failed, and empty if no reason is known. */
  error?: string | null
  /** The detail text if there is no step or error to show. */
  hint?: string
  /** True if the TV already had the picture. */
  alreadyThere?: boolean
  /** Replaces the usual heading, for example "No longer on" instead of "Couldn't send to". */
  eyebrowText?: string | null
}

export interface StepProgressTexts {
  state: 'error' | 'done' | 'working'
  heading: string
  /** The TV's name. Null if no TV is involved. The card then shows the heading in large letters instead. */
  title: string | null
  detail: string
  /** The progress from 0 to 1; null for a single picture that isn't finished. */
  done: number | null
  /** The position in a batch, such as "2 of 5". Null for a single picture. */
  count: string | null
}

const SENDING_TO = /^(sending|uploading) to /i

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
    error:
      error ||
      (tvName && !eyebrowText ? 'Make sure the TV is on and on the same network, then try again.' : ''),
    done: hint,
    // A step such as "Sending to TV..." would only repeat the heading.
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

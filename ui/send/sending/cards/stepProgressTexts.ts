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
    // The card's heading already says "Sending to".
    send: '',
  },
}

export interface StepProgressState {
  /** The number of the current picture, starting at 1. */
  current?: number
  total?: number
  step?: string
  complete?: boolean
  tvName?: string | null
  kind?: 'send' | 'save'
  /** Why the work failed. Null if nothing has failed, and empty if no reason is known. */
  error?: string | null
  /** The detail text when the work is complete. */
  hint?: string
  /** True if the TV already had the picture. */
  alreadyThere?: boolean
  /** Replaces the usual heading, for example "No longer on" instead of "Couldn't send to". */
  heading?: string | null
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

export function stepProgressTexts(progress: StepProgressState): StepProgressTexts {
  const { step = '', hint = '', kind = 'send', tvName = null, error = null, heading } = progress
  const total = Math.max(0, progress.total ?? 0)
  const current = Math.min(Math.max(0, progress.current ?? 0), total || Infinity)
  const state = error !== null ? 'error' : progress.complete ? 'done' : 'working'
  const isDone = state === 'done'

  const ofTv = {
    error: "Couldn't send to",
    done: progress.alreadyThere ? 'Already on' : 'Sent to',
    working: 'Sending to',
  }
  const alone = {
    error: 'Failed',
    done: kind === 'save' ? 'Saved' : 'Done',
    working: kind === 'save' ? 'Saving' : 'Processing',
  }
  const adviceForTv =
    tvName && !heading ? 'Make sure the TV is on and on the same network, then try again.' : ''
  const detail = { error: error || adviceForTv, done: hint, working: step }
  const isSeveral = total > 1
  const number = Math.max(1, Math.min(isDone ? total : current, total))
  return {
    state,
    heading: heading || (tvName ? ofTv : alone)[state],
    title: tvName || null,
    detail: detail[state],
    done: isDone ? 1 : isSeveral ? Math.max(0, current - 1) / total : null,
    count: isSeveral ? `${number} of ${total}` : null,
  }
}

import type { Automation } from '../../../shared/bridge/automations'
import { automationFailureText } from '../../../shared/bridge/failures'
import { NOT_CONNECTED_MESSAGE } from '../../../shared/errorCodes'
import { isObject } from '../../../shared/jsonObject'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import type { Host } from '../../host'
import type { StepResult } from './runOnTvs'

/** Texts about TVs that don't show the art of a run, by the reason in their results. */
const reasons: Record<string, (names: string, isOne: boolean) => string> = {
  'tv-off': (names, isOne) => `${names} ${isOne ? 'was' : 'were'} off.`,
  'wall-in-use': () => "A TV of the wall wasn't in Art Mode, so nothing was changed.",
  'wall-may-be-in-use': () =>
    "A TV of the wall doesn't say whether it's in Art Mode, so nothing was changed.",
  'art-mode-unknown': (names, isOne) =>
    isOne
      ? `${names} doesn't say whether it's in Art Mode, so it keeps its picture.`
      : `${names} don't say whether they're in Art Mode, so they keep their pictures.`,
  'not-in-art-mode': (names, isOne) =>
    isOne
      ? `${names} wasn't in Art Mode and keeps its picture.`
      : `${names} weren't in Art Mode and keep their pictures.`,
  'waits-for-art-mode': (names, isOne) =>
    isOne
      ? `${names} wasn't in Art Mode. It shows the picture when Art Mode begins.`
      : `${names} weren't in Art Mode. They show their pictures when Art Mode begins.`,
  'tv-removed': (_, isOne) =>
    isOne ? 'One of its TVs was removed from Orvella.' : 'Some of its TVs were removed from Orvella.',
  'other-art-chosen': (names) => `Other art was chosen for ${names} during the run.`,
}

const describeError = (error = 'failed'): string =>
  error.includes(NOT_CONNECTED_MESSAGE) ? 'not connected' : automationFailureText(error).replace(/\.$/, '')

/**
 * Says what a step couldn't do although it has succeeded, for example because a TV was off. The automation's card shows
 * this text. Null if the step has done everything.
 */
export function describeShortfall(
  { settings }: Pick<Host, 'settings'>,
  { targetTvName }: Pick<Automation, 'targetTvName'>,
  results: readonly (StepResult & { reason?: string })[],
): string | null {
  const { selectedTVs, primaryTvKey } = settings.current().tv
  const find = (key: string | null) => selectedTVs.find((saved) => tvKeyOf(saved) === key)
  const nameOf = (key: string | null) => {
    const tv = find(key ?? primaryTvKey)
    return tv ? tvNameOf(tv) : targetTvName || 'The TV'
  }
  const groups = new Map<string, string[]>()
  const texts = new Set<string>()
  for (const { tvKey, success, offline, error, reason, result } of results) {
    const ofTv = isObject(result) ? result : {}
    // Walls and scenes keep the TVs that the user has removed. After a success, an unknown key only means that the
    // automation ran on the primary TV, or that the TV's key has changed during the run.
    const isRemoved = !success && tvKey && !find(tvKey)
    const why = isRemoved ? 'tv-removed' : (reason ?? ofTv.reason)
    if (typeof ofTv.shortfall === 'string') texts.add(ofTv.shortfall)
    else if (typeof why === 'string' && Object.hasOwn(reasons, why))
      groups.set(why, [...(groups.get(why) ?? []), nameOf(tvKey)])
    else if (!success) texts.add(`${nameOf(tvKey)}: ${offline ? 'not connected' : describeError(error)}.`)
  }
  for (const [reason, names] of groups) {
    texts.add(reasons[reason]!(new Intl.ListFormat('en').format(names), names.length === 1))
  }
  return [...texts].join(' ') || null
}

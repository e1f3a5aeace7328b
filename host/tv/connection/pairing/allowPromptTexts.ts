import type {
  TvAuthorizationFailure,
  TvAuthorizationPrompt,
  TvAuthorizationWaiting,
  TvRecord,
} from '../../../../shared/bridge/tv'
import { stringOrNull } from '../../../../shared/jsonObject'
import { tvNameOrNull } from '../../../../shared/tvName'
import { NotAllowedError } from '../../tvRefusals'
import type { ConnectionState } from '../connectionState'

const CHECK_YOUR_TV = 'Check your TV and click Allow to finish connecting.'

const TEXTS: Record<
  TvAuthorizationWaiting | TvAuthorizationFailure,
  { title: string; message: string; detail: (tvName: string) => string }
> = {
  token_waiting_for_approval: {
    title: 'Approve on Your TV',
    message: CHECK_YOUR_TV,
    detail: (tv) => `${tv} is waiting for approval on the TV before Orvella can finish connecting.`,
  },
  connection_waiting_for_approval: {
    title: 'Finish Connecting on Your TV',
    message: CHECK_YOUR_TV,
    detail: (tv) => `${tv} is connected, but it still needs approval from the TV screen.`,
  },
  authorization_timed_out: {
    title: 'TV Approval Timed Out',
    message: "We didn't get approval from your TV in time. Check the TV and try again.",
    detail: (tv) => `${tv} stopped waiting for approval before the connection completed.`,
  },
  authorization_rejected: {
    title: 'Connection Denied on TV',
    message: 'The TV denied the connection. Try again and click Allow on the TV.',
    detail: (tv) => `${tv} rejected the connection request from Orvella.`,
  },
}

/** TVs remember the choice "Deny" and don't ask again. The user can then allow Orvella only in the TV's settings. */
const ALLOW_IN_TV_SETTINGS =
  'If the TV no longer asks, allow Orvella in its settings: External Device Manager > Device Connection Manager > Device List.'

/**
 * What the user should know about the TV's Allow question while the connection is in this state. `failure` is the
 * reason for the state "off". `mayBeAsking` is true if the TV is possibly showing the question without having told
 * Orvella. Null if there is nothing to tell.
 */
export function authorizationPromptFor(
  state: ConnectionState,
  failure: Error | null,
  tv: TvRecord | null,
  mayBeAsking = false,
): TvAuthorizationPrompt | null {
  const phase = mayBeAsking ? 'connection_waiting_for_approval' : phaseFor(state, failure, tv)
  if (!phase) return null
  const about = describeTv(tv)
  const { title, message, detail } = TEXTS[phase]
  const wasDeniedAgain = failure instanceof NotAllowedError && failure.reason === 'deniedAgain'
  const texts = {
    title,
    message: wasDeniedAgain ? ALLOW_IN_TV_SETTINGS : message,
    detail: detail(about.tv?.name ?? 'Your TV'),
  }
  const base = { ...about, ...texts, canDismiss: true } as const
  return phase === 'authorization_timed_out' || phase === 'authorization_rejected'
    ? { ...base, phase, reason: phase, status: 'error', waiting: false, terminal: true }
    : { ...base, phase, reason: phase, status: 'waiting', waiting: true, terminal: false }
}

function phaseFor(state: ConnectionState, failure: Error | null, tv: TvRecord | null) {
  if (state === 'asking')
    return tv?._is2024OrNewer ? 'token_waiting_for_approval' : 'connection_waiting_for_approval'
  if (state !== 'off' || !(failure instanceof NotAllowedError)) return null
  const phases = {
    denied: 'authorization_rejected',
    deniedAgain: 'authorization_rejected',
    ignored: 'authorization_timed_out',
    unknown: null,
  } as const
  return phases[failure.reason]
}

/** The message that makes the window close its prompt about the TV. */
export const messageThatClosesPrompt = (tv: TvRecord | null): TvAuthorizationPrompt => ({
  ...describeTv(tv),
  canDismiss: true,
  phase: 'authorization_complete',
  reason: 'authorization_complete',
  status: 'complete',
  waiting: false,
  terminal: false,
})

function describeTv(tv: TvRecord | null): Pick<TvAuthorizationPrompt, 'tv' | 'is2024OrNewer'> {
  if (!tv) return { tv: null, is2024OrNewer: false }
  return {
    tv: {
      name: tvNameOrNull(tv) ?? 'Samsung Frame TV',
      ip: tv.ip || null,
      modelName: stringOrNull(tv.modelName || tv._detectedModel),
    },
    is2024OrNewer: tv._is2024OrNewer === true || Number(tv._detectedModelYear) >= 24,
  }
}

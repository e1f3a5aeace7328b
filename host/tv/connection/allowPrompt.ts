import type {
  TvAuthorizationFailure,
  TvAuthorizationPrompt,
  TvAuthorizationWaiting,
  TvRecord,
} from '../../../shared/bridge/tv'
import { stringOrNull } from '../../../shared/jsonObject'
import { tvNameOrNull } from '../../../shared/tvName'
import type { TokenAuthorizationEvent } from './tvTokenService'

export interface PromptRequest {
  phase: TvAuthorizationPrompt['phase']
  /** The TV that the prompt is about. By default, this is the connection's current TV. */
  tv?: TvRecord | null
  is2024OrNewer?: boolean
}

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

function getCurrentTvApprovalMetadata(
  tv: TvRecord | null,
): Pick<TvAuthorizationPrompt, 'tv' | 'is2024OrNewer'> {
  if (!tv) return { tv: null, is2024OrNewer: false }
  return {
    tv: {
      name: tvNameOrNull(tv) ?? 'Samsung Frame TV',
      ip: tv.ip || null,
      modelName: tv.modelName || stringOrNull(tv._detectedModel),
    },
    is2024OrNewer: tv._is2024OrNewer === true || Number(tv._detectedModelYear) >= 24,
  }
}

export function buildAuthorizationPromptPayload(
  { phase, tv, is2024OrNewer }: PromptRequest,
  currentTv: TvRecord | null,
): TvAuthorizationPrompt {
  const about = getCurrentTvApprovalMetadata(tv ?? currentTv)
  const base = {
    canDismiss: true,
    tv: about.tv,
    is2024OrNewer: is2024OrNewer ?? about.is2024OrNewer,
  } as const
  if (phase === 'authorization_complete') {
    return { ...base, phase, reason: phase, status: 'complete', waiting: false, terminal: false }
  }
  const { title, message, detail } = TEXTS[phase]
  const texts = { title, message, detail: detail(about.tv?.name ?? 'Your TV') }
  return phase === 'authorization_timed_out' || phase === 'authorization_rejected'
    ? { ...base, ...texts, phase, reason: phase, status: 'error', waiting: false, terminal: true }
    : { ...base, ...texts, phase, reason: phase, status: 'waiting', waiting: true, terminal: false }
}

/**
 * Tells the user when a TV asks its viewer whether to allow Orvella, and when the viewer has refused or hasn't answered
 * in time. Doesn't send the same message twice in a row.
 */
export class AllowPrompt {
  /** The last prompt that was sent and hasn't been withdrawn. Null if there is none. */
  outstanding: TvAuthorizationPrompt | null = null

  constructor(
    private readonly currentTv: () => TvRecord | null,
    private readonly send: (prompt: TvAuthorizationPrompt) => void,
  ) {}

  emitAuthorizationPrompt(request: PromptRequest): void {
    const prompt = buildAuthorizationPromptPayload(request, this.currentTv())
    const isOver = prompt.phase === 'authorization_complete'
    if (isOver ? !this.outstanding : this.isOutstanding(prompt)) return
    this.outstanding = isOver ? null : prompt
    this.send(prompt)
  }

  clearAuthorizationPrompt(): void {
    this.emitAuthorizationPrompt({ phase: 'authorization_complete' })
  }

  /** Withdraws a prompt that asks the user to do something. An error message stays, so that the user can read it. */
  clearWaitingAuthorizationPrompt(): void {
    if (this.outstanding?.waiting) this.clearAuthorizationPrompt()
  }

  /**
   * Tells the user about an event of the token request. Does nothing if the request has succeeded: the prompt is
   * withdrawn later, when the TV authorizes the connection.
   */
  emitPromptForTokenEvent({ type, tv }: TokenAuthorizationEvent): void {
    const phase = tokenPhases[type]
    if (phase) this.emitAuthorizationPrompt({ phase, tv, is2024OrNewer: true })
  }

  private isOutstanding(prompt: TvAuthorizationPrompt): boolean {
    const last = this.outstanding
    return (
      last?.phase === prompt.phase &&
      last.tv?.ip === prompt.tv?.ip &&
      last.is2024OrNewer === prompt.is2024OrNewer
    )
  }
}

const tokenPhases: Record<TokenAuthorizationEvent['type'], PromptRequest['phase'] | null> = {
  token_waiting_for_approval: 'token_waiting_for_approval',
  token_acquisition_timed_out: 'authorization_timed_out',
  token_acquisition_rejected: 'authorization_rejected',
  token_acquisition_succeeded: null,
}

import { setTimeout } from 'node:timers/promises'
import type { Lan } from '../../../platform/lan'
import type { TvRecord } from '../../../shared/bridge/tv'
import { decodeHtmlEntities } from '../../../shared/htmlEntities'
import { messageOf } from '../../../shared/messageOf'
import type { ErrorLogService } from '../../storage/errorLogService'
import type { ConnectionDiagnostics, TvDiagnosticInfo, TvProbe } from './connectionDiagnostics'
import {
  detectModel,
  fetchDeviceInformation,
  pairsByToken,
  type DeviceInformation,
} from '../deviceInformation'
import { textOf } from '../../../shared/jsonObject'
import type { TvTimeLimits } from '../timeLimits'
import { notConnectedError, TvUnreachableError } from '../tvErrors'
import type { TokenListener, TvTokenService } from './tvTokenService'

export interface PreCheckContext {
  lan: Lan
  tokens: Pick<TvTokenService, 'getStoredToken' | 'ensureTokenForTV'>
  errorLog: Pick<ErrorLogService, 'captureTvConnectionError'>
  diagnostics: Pick<ConnectionDiagnostics, 'probe'>
  limits: Pick<TvTimeLimits, 'probe' | 'probePause' | 'modelQuestion'>
  /** False once another attempt or a disconnect has taken this one's place. */
  isWanted(): boolean
  /** Hears of the question that a newer TV shows its viewer. */
  tokenListener: TokenListener
  /** The TV's record, now with what the TV has told about itself. */
  learned(tv: TvRecord): void
  /** Where the TV is when another saved one, with this device id, answers at its address; else null. */
  whereIs(tv: TvRecord, deviceId: string | null): Promise<TvRecord | null>
}

export interface PreCheckResult {
  tv: TvRecord
  token: string | null
  isUsingStoredToken: boolean
  device: DeviceInformation | null
  diagnostics: TvDiagnosticInfo
}

const MORE_PROBES = 2

/** What has to be known before a channel can be opened: that the TV answers, how it pairs, and its token. */
export async function preCheck(
  context: PreCheckContext,
  tv: TvRecord,
  givenToken: string | null,
  isMoved = false,
): Promise<PreCheckResult> {
  const { lan, tokens, limits } = context
  const { info: diagnostics, device } = await reach(context, tv)
  const rightful = await during(context, context.whereIs(tv, textOf(device?.id)))
  if (rightful) {
    if (isMoved || rightful.ip === tv.ip) throw new TvUnreachableError(tv.ip)
    context.learned(rightful)
    return preCheck(context, rightful, givenToken, true)
  }
  const model = await during(context, detectModel(lan, tv, device, limits.modelQuestion))
  // The caller's record keeps what was found out about its TV.
  Object.assign(tv, model)
  const known = { ...tv, ...namesIn(device), _is2024OrNewer: pairsByToken(model) }
  context.learned(known)

  const result = { tv: known, device, diagnostics, isUsingStoredToken: false }
  if (givenToken || !known._is2024OrNewer) return { ...result, token: givenToken }
  const stored = await during(context, tokens.getStoredToken(known))
  if (stored) return { ...result, token: stored, isUsingStoredToken: true }
  const token = await during(context, tokens.ensureTokenForTV(known, context.tokenListener))
  if (!token) throw new Error('Failed to acquire token')
  return { ...result, token }
}

/** Waits, and ends the attempt when it has been overtaken meanwhile. */
async function during<T>({ isWanted }: PreCheckContext, work: Promise<T>): Promise<T> {
  const result = await work
  if (!isWanted()) throw notConnectedError()
  return result
}

async function reach(context: PreCheckContext, tv: TvRecord): Promise<TvProbe> {
  const { lan, limits } = context
  const probe = await during(context, context.diagnostics.probe(tv))
  let { unreachable } = probe
  let hasRefused = isRefusal(unreachable)
  for (let more = 0; unreachable !== null && more < MORE_PROBES; more++) {
    await during(context, setTimeout(limits.probePause))
    const answer = await during(
      context,
      fetchDeviceInformation(lan, tv.ip, limits.probe).catch((error: unknown) => messageOf(error)),
    )
    if (typeof answer !== 'string') return { ...probe, unreachable: null, device: answer.device }
    unreachable = answer
    hasRefused ||= isRefusal(answer)
  }
  if (unreachable === null) return probe
  const error = new TvUnreachableError(tv.ip, { hasRefused })
  const details = { errorMessage: unreachable, deviceInfo: probe.info }
  context.errorLog.captureTvConnectionError(error.message, 'tv_unreachable', tv, details)
  throw error
}

/** A sleeping TV refuses connections for a while after its wake-up packet. One that is off says nothing. */
const isRefusal = (problem: string | null) => /ECONNREFUSED|ECONNRESET/.test(problem ?? '')

/** A TV that tells no name keeps the one it is known by. */
function namesIn(device: DeviceInformation | null): Partial<TvRecord> {
  const name = textOf(device?.name)
  const modelName = textOf(device?.modelName)
  return name ? { name: decodeHtmlEntities(name), ...(modelName && { modelName }) } : {}
}

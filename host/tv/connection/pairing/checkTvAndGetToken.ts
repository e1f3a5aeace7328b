import { setTimeout } from 'node:timers/promises'
import type { Lan } from '../../../../platform/lan'
import type { TvRecord } from '../../../../shared/bridge/tv'
import { decodeHtmlEntities } from '../../../../shared/htmlEntities'
import { messageOf } from '../../../../shared/messageOf'
import {
  detectModel,
  fetchDeviceAnswerOrThrow,
  requiresToken,
  type DeviceInformation,
} from '../../deviceInformation'
import { stringOrNull } from '../../../../shared/jsonObject'
import { tvKeyOf, type TvKey } from '../../../../shared/tvKeys'
import type { TvTimeLimits } from '../../timeLimits'
import { notConnectedError, TvUnreachableError } from '../../tvErrors'
import type { TvTokenService } from './tvTokenService'

export interface PreCheckContext {
  lan: Lan
  tokens: Pick<TvTokenService, 'getStoredToken' | 'requestAndStoreToken'>
  limits: Pick<TvTimeLimits, 'probe' | 'probePause' | 'modelQuestion'>
  /** False once another attempt or a disconnect has replaced this attempt. */
  isWanted(): boolean
  /** Called when a newer TV asks its viewer whether to allow Orvella. */
  onQuestion(): void
  /** Called when the TV has answered. `tv` is its record, updated with what the TV has told about itself. */
  learned(tv: TvRecord): void
  /** Called when a TV with another device id answers at this TV's address. */
  otherTvAnswered(ip: string, deviceId: string): Promise<void>
  /**
   * Called when the TV has sent its device id. If the TV was saved without one, the id becomes its key. Returns the new
   * key, or null if the key stays the same.
   */
  deviceIdReceived(tv: TvRecord, deviceId: string): Promise<TvKey | null>
}

export interface PreCheckResult {
  tv: TvRecord
  token: string | null
  isUsingStoredToken: boolean
  device: DeviceInformation | null
}

const PROBES = 3

/** Checks whether the TV answers, and gets the token if the TV requires one. After that, a channel can be opened. */
export async function checkTvAndGetToken(context: PreCheckContext, tv: TvRecord): Promise<PreCheckResult> {
  const { lan, tokens, limits } = context
  const device = await askForDevice(context, tv)
  const deviceId = stringOrNull(device?.id)
  if (deviceId && isOfAnotherTv(deviceId, tv)) {
    await context.otherTvAnswered(tv.ip, deviceId)
    throw new TvUnreachableError(tv.ip)
  }
  // The TV gets its final key first, because the following steps store data under this key.
  const deviceKey = deviceId && (await whileWanted(context, context.deviceIdReceived(tv, deviceId)))
  const model = await whileWanted(context, detectModel(lan, tv, device, limits.modelQuestion))
  const known = {
    ...tv,
    ...model,
    ...namesIn(device),
    ...(deviceKey && { deviceKey }),
    _is2024OrNewer: requiresToken(model),
  }
  context.learned(known)

  const result = { tv: known, device, isUsingStoredToken: false }
  if (!known._is2024OrNewer) return { ...result, token: null }
  const stored = await whileWanted(context, tokens.getStoredToken(known))
  if (stored) return { ...result, token: stored, isUsingStoredToken: true }
  return {
    ...result,
    token: await whileWanted(context, tokens.requestAndStoreToken(known, context.onQuestion)),
  }
}

/**
 * Compares only device ids. A TV that was saved by its address has no device id, so any TV at this address may be the
 * saved TV.
 */
function isOfAnotherTv(deviceId: string, tv: TvRecord): boolean {
  const tvKey = tvKeyOf(tv)
  return tvKey !== deviceId && [tvKey, deviceId].every((key) => /^uuid:[^:]+$/.test(key ?? ''))
}

/** Waits for `work`. Throws if this attempt has ended meanwhile, because of a disconnect or a newer attempt. */
async function whileWanted<T>({ isWanted }: PreCheckContext, work: Promise<T>): Promise<T> {
  const result = await work
  if (!isWanted()) throw notConnectedError()
  return result
}

/** Asks the TV who it is, up to three times. Throws if it doesn't answer. */
async function askForDevice(context: PreCheckContext, tv: TvRecord): Promise<DeviceInformation | null> {
  const { lan, limits } = context
  let isConnectionRefused = false
  for (let probe = 1; ; probe++) {
    const answer = await whileWanted(
      context,
      fetchDeviceAnswerOrThrow(lan, tv.ip, limits.probe).catch((error: unknown) => messageOf(error)),
    )
    if (typeof answer !== 'string') return answer.device
    isConnectionRefused ||= isRefusal(answer)
    if (probe === PROBES) throw new TvUnreachableError(tv.ip, { isConnectionRefused })
    await whileWanted(context, setTimeout(limits.probePause))
  }
}

/**
 * True if the connection was refused. TVs refuse connections for a while when they wake up, but a TV without power
 * doesn't answer at all.
 */
const isRefusal = (problem: string) => /ECONNREFUSED|ECONNRESET/.test(problem)

/** The names in the TV's device information. Empty if the TV has no name, so that the saved names are kept. */
function namesIn(device: DeviceInformation | null): Partial<TvRecord> {
  const name = stringOrNull(device?.name)
  const modelName = stringOrNull(device?.modelName)
  return name ? { name: decodeHtmlEntities(name), ...(modelName && { modelName }) } : {}
}

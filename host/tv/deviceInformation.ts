import type { Lan } from '../../platform/lan'
import type { TvRecord } from '../../shared/bridge/tv'
import { messageOf } from '../../shared/messageOf'
import { fetchTvJson, type TvJsonAnswer } from './fetchTvJson'
import { isObject, stringOrNull, type JsonObject } from '../../shared/jsonObject'

/** The "device" object in which a TV describes itself. TVs return it to every client, even without pairing. */
export type DeviceInformation = JsonObject

const deviceIds = new Map<string, string>()

/** The last device id that a TV at this address has sent. Null if none has sent one since the host started. */
export const lastDeviceIdAtIp = (ip: string): string | null => deviceIds.get(ip) ?? null

/**
 * Asks a TV for its device information, and remembers its device id. Throws if no valid answer comes. `device` is null
 * if the answer has no device information.
 */
export async function fetchDeviceAnswerOrThrow(
  lan: Lan,
  ip: string,
  timeoutMs: number,
): Promise<TvJsonAnswer & { device: DeviceInformation | null }> {
  const answer = await fetchTvJson(lan, ip, '/api/v2/', { timeoutMs })
  const device = isObject(answer.data) && isObject(answer.data.device) ? answer.data.device : null
  const id = stringOrNull(device?.id)?.trim()
  if (id) deviceIds.set(ip, id)
  return { ...answer, device }
}

/** The model year, which is the number at the start of a model code: 24 stands for 2024. 0 if there is none. */
export const extractTwoDigitModelYear = (model: unknown): number =>
  Number.parseInt(stringOrNull(model) ?? '', 10) || 0

export interface DetectedModel {
  _detectedModel: string
  _detectedModelYear: number | 'unknown'
}

/** Whether a TV requires a token from its clients. All TVs since the model year 2024 do. */
export const requiresToken = ({ _detectedModelYear: year }: DetectedModel): boolean =>
  year !== 'unknown' && year >= 24

/**
 * Returns the TV's model from `justRead` or, if there is none, a saved model from 2024 or later. If both are missing,
 * asks the TV once more, and returns an older saved model only if the TV doesn't tell its model.
 */
export async function detectModel(
  lan: Lan,
  tv: TvRecord,
  justRead: DeviceInformation | null,
  timeoutMs: number,
): Promise<DetectedModel> {
  const named = modelOf(justRead)
  if (named) return named
  const recorded = modelOf(tv.deviceInfo)
  if (recorded && requiresToken(recorded)) return recorded
  const asked = await fetchDeviceAnswerOrThrow(lan, tv.ip, timeoutMs).catch((error: unknown) => {
    console.warn(`[Simple] ${tv.ip} doesn't tell its model: ${messageOf(error)}`)
  })
  return (
    modelOf(asked?.device) ?? {
      _detectedModel: recorded?._detectedModel ?? 'unknown',
      _detectedModelYear: recorded?._detectedModelYear || 'unknown',
    }
  )
}

function modelOf(device: unknown): DetectedModel | null {
  const model = isObject(device) ? stringOrNull(device.model) : null
  return model ? { _detectedModel: model, _detectedModelYear: extractTwoDigitModelYear(model) } : null
}

import type { Lan } from '../../../platform/lan'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { decodeHtmlEntities } from '../../../shared/htmlEntities'
import { extractTwoDigitModelYear } from '../deviceInformation'
import { httpGetFromTv } from '../fetchTvJson'
import { isObject, parseJsonObjectOrThrow, stringOrNull, type JsonObject } from '../../../shared/jsonObject'

/**
 * Reads the information that a device sends about itself. Devices other than TVs may answer with an error page, so the
 * status is checked before the answer is parsed.
 */
export async function fetchDeviceInfoOrThrow(
  lan: Lan,
  ip: string,
  port: number,
  timeoutMs: number,
): Promise<JsonObject> {
  const { status, body } = await httpGetFromTv(lan, ip, port, '/api/v2/', timeoutMs)
  if (status < 200 || status > 299) throw new Error(`HTTP ${status}`)
  try {
    return parseJsonObjectOrThrow(body)
  } catch {
    throw new Error('Invalid JSON')
  }
}

const deviceOf = (info: JsonObject): JsonObject | null => (isObject(info.device) ? info.device : null)

export const deviceTypeOf = (info: JsonObject): string | null => stringOrNull(deviceOf(info)?.type)

const isFrame = ({ FrameTVSupport: support }: JsonObject) => support === true || support === 'true'

/**
 * Whether a TV has Art Mode, or may have it. Since 2025, some Samsung TVs other than The Frame also have it, but their
 * device information doesn't say so. If the user has entered the TV's address, any Samsung TV counts.
 */
export function isArtCapableTv(info: JsonObject, { isChosenByUser = false } = {}): boolean {
  const device = deviceOf(info)
  if (!device) return false
  if (isFrame(device)) return true
  const isSamsung =
    /samsung/i.test(stringOrNull(device.type) ?? '') || /tizen/i.test(stringOrNull(device.OS) ?? '')
  return isSamsung && (isChosenByUser || extractTwoDigitModelYear(device.model) >= 25)
}

/** Describes a TV for the window. `fallback` has the name and id to use if the device information has none. */
export function toDiscoveredTv(
  ip: string,
  port: number,
  info: JsonObject,
  fallback: { name?: string; id?: string } = {},
): DiscoveredTv {
  const device = deviceOf(info) ?? {}
  const modelName = stringOrNull(device.modelName)
  return {
    ip,
    name: decodeHtmlEntities(stringOrNull(device.name) || fallback.name || 'Samsung TV'),
    modelName: modelName && decodeHtmlEntities(modelName),
    deviceInfo: {
      id: stringOrNull(device.id) || fallback.id || `samsung-${ip}`,
      manufacturer: 'Samsung',
      type: stringOrNull(device.type),
      frameTVSupport: device.FrameTVSupport || null,
      isFrame: isFrame(device),
      firmwareVersion: stringOrNull(device.firmwareVersion),
      resolution: stringOrNull(device.resolution),
      networkType: stringOrNull(device.networkType),
      os: stringOrNull(device.OS),
    },
    apiVersion: stringOrNull(info.version),
    port,
  }
}

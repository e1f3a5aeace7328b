import type { Lan } from '../../../platform/lan'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { decodeHtmlEntities } from '../../../shared/htmlEntities'
import { httpGetFromTv } from '../fetchTvJson'
import { parseJsonObjectOrThrow, stringOrNull, type JsonObject } from '../../../shared/jsonObject'
import { deviceOf, isFrameDevice } from './mayHaveArtMode'

/**
 * Reads the information that a device sends about itself. `deviceOf` returns the part with its name and model. Devices
 * other than TVs may answer with an error page, so the status is checked before the answer is parsed.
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

export const deviceTypeOf = (info: JsonObject): string | null => stringOrNull(deviceOf(info)?.type)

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
      isFrame: isFrameDevice(device),
      firmwareVersion: stringOrNull(device.firmwareVersion),
      resolution: stringOrNull(device.resolution),
      networkType: stringOrNull(device.networkType),
      os: stringOrNull(device.OS),
    },
    apiVersion: stringOrNull(info.version),
    port,
  }
}

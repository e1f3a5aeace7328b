import type { Lan } from '../../../platform/lan'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { decodeHtmlEntities } from '../../../shared/htmlEntities'
import { extractModelYear } from '../deviceInformation'
import { readFromTv } from '../fetchTvJson'
import { isObject, parseObject, textOf, type JsonObject } from '../../../shared/jsonObject'

/** Fails with the status first: whatever stands on these ports may answer with a page. */
export async function fetchDeviceInfo(
  lan: Lan,
  ip: string,
  port: number,
  timeoutMs: number,
): Promise<JsonObject> {
  const { status, body } = await readFromTv(lan, ip, port, '/api/v2/', timeoutMs)
  if (status < 200 || status > 299) throw new Error(`HTTP ${status}`)
  try {
    return parseObject(body)
  } catch {
    throw new Error('Invalid JSON')
  }
}

const deviceOf = (info: JsonObject): JsonObject | null => (isObject(info.device) ? info.device : null)

export const typeOf = (info: JsonObject): string | null => textOf(deviceOf(info)?.type)

const isFrame = ({ FrameTVSupport: support }: JsonObject) => support === true || support === 'true'

/**
 * Whether a TV can show art, or may: from 2025 on, other TVs than Frames have an art mode too, and nothing in
 * their information says which. Who gives the address by hand knows the TV.
 */
export function isArtCapableTv(info: JsonObject, manual = false): boolean {
  const device = deviceOf(info)
  if (!device) return false
  if (isFrame(device)) return true
  const isSamsung = /samsung/i.test(textOf(device.type) ?? '') || /tizen/i.test(textOf(device.OS) ?? '')
  return isSamsung && (manual || extractModelYear(device.model) >= 25)
}

/** The names may come from elsewhere when the TV tells none. */
export function describeTv(
  ip: string,
  port: number,
  info: JsonObject,
  otherwise: { name?: string; id?: string } = {},
): DiscoveredTv {
  const device = deviceOf(info) ?? {}
  const modelName = textOf(device.modelName)
  return {
    ip,
    name: decodeHtmlEntities(textOf(device.name) || otherwise.name || 'Samsung TV'),
    modelName: modelName && decodeHtmlEntities(modelName),
    deviceInfo: {
      id: textOf(device.id) || otherwise.id || `samsung-${ip}`,
      manufacturer: 'Samsung',
      type: textOf(device.type),
      frameTVSupport: device.FrameTVSupport || null,
      isFrame: isFrame(device),
      firmwareVersion: textOf(device.firmwareVersion),
      resolution: textOf(device.resolution),
      networkType: textOf(device.networkType),
      os: textOf(device.OS),
    },
    apiVersion: textOf(info.version),
    port,
  }
}

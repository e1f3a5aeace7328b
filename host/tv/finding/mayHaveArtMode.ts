import { isObject, stringOrNull, type JsonObject } from '../../../shared/jsonObject'
import { extractTwoDigitModelYear, type DeviceInformation } from '../deviceInformation'

export const deviceOf = (info: JsonObject): DeviceInformation | null =>
  isObject(info.device) ? info.device : null

export const isFrameDevice = (device: DeviceInformation): boolean =>
  device.FrameTVSupport === true || device.FrameTVSupport === 'true'

/**
 * Whether a TV has Art Mode, or may have it. Since 2025, some Samsung TVs other than The Frame also have it, but their
 * device information doesn't say so. If the user has entered the TV's address, any Samsung TV counts.
 */
export function mayHaveArtMode(info: JsonObject, { isChosenByUser = false } = {}): boolean {
  const device = deviceOf(info)
  if (!device) return false
  if (isFrameDevice(device)) return true
  const isSamsung =
    /samsung/i.test(stringOrNull(device.type) ?? '') || /tizen/i.test(stringOrNull(device.OS) ?? '')
  return isSamsung && (isChosenByUser || extractTwoDigitModelYear(device.model) >= 25)
}

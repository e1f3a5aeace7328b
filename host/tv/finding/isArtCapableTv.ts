import { isObject, stringOrNull, type JsonObject } from '../../../shared/jsonObject'
import { extractTwoDigitModelYear } from '../deviceInformation'

export const deviceOf = (info: JsonObject): JsonObject | null => (isObject(info.device) ? info.device : null)

export const isFrame = ({ FrameTVSupport: support }: JsonObject) => support === true || support === 'true'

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

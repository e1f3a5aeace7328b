import type { Host } from '../host'
import type { Handlers } from './registry'
import { mainConnectionOf } from './tvConnection'

export const tvArtSettingsHandlers = (host: Host): Handlers => {
  const tv = () => mainConnectionOf(host)
  return {
    'tvArtSettings.getArtmodeSettings': (_context, settingName) => tv().getArtmodeSettings(settingName),
    'tvArtSettings.getArtmodeStatus': () => tv().getArtmodeStatus(),
    'tvArtSettings.setBrightness': (_context, value) => tv().setBrightness(value),
    'tvArtSettings.setColorTemperature': (_context, value) => tv().setColorTemperature(value),
    'tvArtSettings.setMotionSensitivity': (_context, value) => tv().setMotionSensitivity(value),
    'tvArtSettings.setMotionTimer': (_context, value) => tv().setMotionTimer(value),
    'tvArtSettings.setBrightnessSensor': (_context, enabled) => tv().setBrightnessSensor(enabled),
    'tvArtSettings.getSlideshowStatus': () => tv().getSlideshowStatus(),
    'tvArtSettings.setSlideshowStatus': (_context, duration, type, category) =>
      tv().setSlideshowStatus(duration, type, category),
    'tvArtSettings.getCachedArtSettings': () => tv().getCachedArtSettings(),
    'tvArtSettings.clearCachedArtSettings': () => tv().clearCachedArtSettings(),
  }
}

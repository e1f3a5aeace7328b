import type { TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const tvArtSettingsHandlers = ({ tvConnections }: Host): Handlers => {
  const connectionTo = (tv: TvRecord) => tvConnections.to(tv)
  return {
    'tvArtSettings.getArtmodeSettings': (_context, tv, settingName) =>
      connectionTo(tv).settings.getArtmodeSettings(settingName),
    'tvArtSettings.getArtmodeStatus': (_context, tv) =>
      connectionTo(tv).settings.getArtmodeStatusOrLastKnown(),
    'tvArtSettings.setBrightness': (_context, tv, value) => connectionTo(tv).settings.setBrightness(value),
    'tvArtSettings.setColorTemperature': (_context, tv, value) =>
      connectionTo(tv).settings.setColorTemperature(value),
    'tvArtSettings.setMotionSensitivity': (_context, tv, value) =>
      connectionTo(tv).settings.setMotionSensitivity(value),
    'tvArtSettings.setMotionTimer': (_context, tv, value) => connectionTo(tv).settings.setMotionTimer(value),
    'tvArtSettings.setBrightnessSensor': (_context, tv, enabled) =>
      connectionTo(tv).settings.setBrightnessSensor(enabled),
    'tvArtSettings.getSlideshowStatus': (_context, tv) => connectionTo(tv).settings.getSlideshowStatus(),
    'tvArtSettings.setSlideshowStatus': (_context, tv, duration, mode, category) =>
      connectionTo(tv).settings.setSlideshowStatus(duration, mode, category),
  }
}

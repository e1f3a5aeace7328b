import type { TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const tvArtSettingsHandlers = ({ tvConnections }: Host): Handlers => {
  const on = (tv: TvRecord) => tvConnections.to(tv)
  return {
    'tvArtSettings.getArtmodeSettings': (_context, tv, settingName) =>
      on(tv).settings.getArtmodeSettings(settingName),
    'tvArtSettings.getArtmodeStatus': (_context, tv) => on(tv).settings.getArtmodeStatusOrLastKnown(),
    'tvArtSettings.setBrightness': (_context, tv, value) => on(tv).settings.setBrightness(value),
    'tvArtSettings.setColorTemperature': (_context, tv, value) => on(tv).settings.setColorTemperature(value),
    'tvArtSettings.setMotionSensitivity': (_context, tv, value) =>
      on(tv).settings.setMotionSensitivity(value),
    'tvArtSettings.setMotionTimer': (_context, tv, value) => on(tv).settings.setMotionTimer(value),
    'tvArtSettings.setBrightnessSensor': (_context, tv, enabled) =>
      on(tv).settings.setBrightnessSensor(enabled),
    'tvArtSettings.getSlideshowStatus': (_context, tv) => on(tv).settings.getSlideshowStatus(),
    'tvArtSettings.setSlideshowStatus': (_context, tv, duration, mode, category) =>
      on(tv).settings.setSlideshowStatus(duration, mode, category),
  }
}

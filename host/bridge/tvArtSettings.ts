import type { TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'
import type { Handlers } from './registry'

export const tvArtSettingsHandlers = ({ tvConnections }: Host): Handlers => {
  const on = (tv: TvRecord) => tvConnections.to(tv)
  return {
    'tvArtSettings.getArtmodeSettings': (_context, tv, settingName) => on(tv).getArtmodeSettings(settingName),
    'tvArtSettings.getArtmodeStatus': (_context, tv) => on(tv).getArtmodeStatus(),
    'tvArtSettings.setBrightness': (_context, tv, value) => on(tv).setBrightness(value),
    'tvArtSettings.setColorTemperature': (_context, tv, value) => on(tv).setColorTemperature(value),
    'tvArtSettings.setMotionSensitivity': (_context, tv, value) => on(tv).setMotionSensitivity(value),
    'tvArtSettings.setMotionTimer': (_context, tv, value) => on(tv).setMotionTimer(value),
    'tvArtSettings.setBrightnessSensor': (_context, tv, enabled) => on(tv).setBrightnessSensor(enabled),
    'tvArtSettings.getSlideshowStatus': (_context, tv) => on(tv).getSlideshowStatus(),
    'tvArtSettings.setSlideshowStatus': (_context, tv, duration, type, category) =>
      on(tv).setSlideshowStatus(duration, type, category),
    'tvArtSettings.getCachedArtSettings': (_context, tv) => on(tv).getCachedArtSettings(),
    'tvArtSettings.clearCachedArtSettings': (_context, tv) => on(tv).clearCachedArtSettings(),
  }
}

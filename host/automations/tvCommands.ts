import type { AutomationStep } from '../../shared/bridge/automations'
import type { TvAnswer } from '../../shared/bridge/tv'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'

/** What an automation changes about how a TV shows its art. Null for a step that does something else. */
export function tvCommandOf(
  step: AutomationStep,
): ((connection: SimpleTvConnection) => Promise<TvAnswer | null>) | null {
  switch (step.type) {
    case 'set-slideshow-status': {
      const { mode = 'shuffled', duration = '60', categoryId } = step.params
      return (connection) =>
        mode === 'off'
          ? connection.setSlideshowStatus('0', 'off')
          : connection.setSlideshowStatus(duration, mode, categoryId || undefined)
    }
    case 'set-brightness':
      return (connection) => connection.setBrightness(step.params.value)
    case 'set-color-temperature':
      return (connection) => connection.setColorTemperature(step.params.value)
    default:
      return null
  }
}

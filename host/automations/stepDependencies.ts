import type { Schedule } from '../../shared/bridge/automations'
import type { Host } from '../host'
import { normalizeArtModeStatusValue } from '../tv/art/artItems'
import { poolKeyOf } from '../tv/identity'
import type { StepDependencies } from './runSteps'

/** What steps on several TVs need of the rest of the host. */
export function stepDependencies(
  { settings, ofWindow }: Host,
  runOnOneTv: (schedule: Schedule) => Promise<unknown>,
): StepDependencies {
  return {
    getWalls: () => settings.current().walls,
    getSavedTvs: () =>
      settings
        .current()
        .tv.selectedTVs.map((tv) => ({ tvKey: poolKeyOf(tv), orientation: tv.orientation ?? null })),
    getConnection: (tvKey) => ofWindow.pool?.getConnection(tvKey)?.connection ?? null,
    inArtMode: (connection) =>
      connection.getArtmodeStatus().then(
        (status) => normalizeArtModeStatusValue(status) === 'on',
        () => false,
      ),
    runOnOneTv,
    showScene: () => Promise.reject(new Error("Scenes aren't ready yet. Try again in a moment.")),
    sendArtwork: () => Promise.reject(new Error("Sending to several TVs isn't available yet.")),
  }
}

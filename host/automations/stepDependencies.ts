import type { Artwork } from '../../shared/artwork'
import type { Schedule } from '../../shared/bridge/automations'
import type { WallPanel } from '../../shared/bridge/settings'
import type { Host } from '../host'
import { removeQuietly } from '../walls/wallPictures'
import { fetchScheduledArtworkOriginal } from './scheduledArtwork'
import { showSceneForAutomation } from '../scenes/sceneShowing'
import { isInArtMode } from '../tv/art/isInArtMode'
import { poolKeyOf } from '../tv/identity'
import type { StepDependencies } from './runSteps'

/** What steps on several TVs need of the rest of the host. */
export function stepDependencies(
  host: Host,
  runOnOneTv: (schedule: Schedule) => Promise<unknown>,
): StepDependencies {
  const { settings, windowServices, wallSends, files } = host
  return {
    getWalls: () => settings.current().walls,
    getSavedTvs: () =>
      settings
        .current()
        .tv.selectedTVs.map((tv) => ({ tvKey: poolKeyOf(tv), orientation: tv.orientation ?? null })),
    getConnection: (tvKey) => windowServices.pool?.getConnection(tvKey)?.connection ?? null,
    inArtMode: isInArtMode,
    runOnOneTv,
    showScene: (sceneId) => showSceneForAutomation(host, sceneId),
    async sendArtwork(artwork, panels, mode) {
      const imagePath = await fetchScheduledArtworkOriginal(host, artwork)
      try {
        const request = { panels: panels as WallPanel[], mode, imagePath, artwork: artwork as Artwork }
        const outcomes = await wallSends.sendPictureToWall(request)
        // Only a wall's recent sends have a use for them.
        for (const outcome of outcomes) if (outcome.success) removeQuietly(outcome.thumbPath)
        return outcomes
      } finally {
        await files.deleteTemp(imagePath)
      }
    },
  }
}

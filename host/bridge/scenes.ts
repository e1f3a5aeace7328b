import type { SceneTvPiece } from '../../shared/bridge/scenesAndWalls'
import type { LabelledTvArtItem } from '../../shared/bridge/tv'
import { stringOrNull } from '../../shared/jsonObject'
import type { Host } from '../host'
import { tvRecordIfConnected } from '../scenes/tvRecordIfConnected'
import { saveScene } from '../scenes/saveScene'
import { createSceneWakeReason, showScene } from '../scenes/showScene'
import { getOrLoadThumbnail } from '../tv/art/thumbnails/getOrLoadThumbnail'
import { reportWallSceneChange } from '../scenes/reportWallSceneChange'
import type { Handlers } from './registry'

export const scenesHandlers = (host: Host): Handlers => {
  const { scenes, oldSavedSends, pool, thumbnails, sentArt, pushes } = host
  const connectionTo = (tvKey: string) => pool.getConnectionIfReady(tvKey)?.connection ?? null

  return {
    'scenes.list': async () => {
      await oldSavedSends.moveIntoScenes()
      return scenes.scenesOfAllUsers()
    },

    'scenes.tvLibrary': async (_context, tvKey) => {
      const connection = connectionTo(tvKey)
      if (!connection) throw new Error("That TV isn't connected.")
      const [list, current] = await Promise.all([
        connection.art.getArtListOrThrow({ forceRefresh: true }),
        connection.art.getSelectedPiece().catch(() => null),
      ])
      const labelled = await sentArt
        .withDisplayTitles(tvRecordIfConnected(host, tvKey), list)
        .catch(() => list as LabelledTvArtItem[])
      const pieces = new Map<string, SceneTvPiece>()
      for (const item of labelled) {
        // Adds each piece only once, although TVs list a piece once for each of its categories.
        if (item.content_id && !pieces.has(item.content_id)) pieces.set(item.content_id, toPiece(item))
      }
      return { current: stringOrNull(current?.content_id) || null, items: [...pieces.values()] }
    },

    'scenes.tvThumbnail': async (_context, tvKey, contentId, version = null) => {
      const connection = connectionTo(tvKey)
      if (!connection) return null
      return getOrLoadThumbnail(connection, thumbnails, contentId, { version, source: 'scene' }).catch(
        () => null,
      )
    },

    'scenes.save': ({ page }, scene) => saveScene(host, page, scene),
    'scenes.show': ({ page }, id) => showScene(host, page, id, createSceneWakeReason()),

    'scenes.rename': async ({ page }, id, name) => {
      const scene = await scenes.rename(id, name)
      pushes.toAskingPage(page, 'scenes.onChanged', {})
      reportWallSceneChange(host, page, scene)
      return scene
    },

    'scenes.duplicate': async ({ page }, id, name) => {
      const copy = await scenes.duplicate(id, name)
      pushes.toAskingPage(page, 'scenes.onChanged', {})
      reportWallSceneChange(host, page, copy)
      return copy
    },

    'scenes.delete': async ({ page }, id) => {
      const scene = scenes.get(id)
      const isRemoved = await scenes.remove(id)
      pushes.toAskingPage(page, 'scenes.onChanged', {})
      if (isRemoved) reportWallSceneChange(host, page, scene, 'removed')
      return isRemoved
    },
  }
}

const toPiece = (item: LabelledTvArtItem): SceneTvPiece => ({
  contentId: item.content_id,
  categoryId: item.category_id ?? null,
  width: Number(item.width) || null,
  height: Number(item.height) || null,
  title: (item.display_label_source === 'tracking' && item.display_title) || stringOrNull(item.title) || null,
  version: item.image_date || null,
})

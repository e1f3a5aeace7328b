import type { Artwork } from '../../../shared/artwork'
import type { WallAssignment, WallSendRequest } from '../../../shared/bridge/scenesAndWalls'
import type { Wall, WallPanel } from '../../../shared/bridge/settings'
import type { TvKey } from '../../../shared/tvKeys'
import { splitImageAcrossWall } from '../../../shared/walls/wallGeometry'
import { FULL_CROP } from '../../send/framing/cropShapes'
import { attachArtworkRecipe } from '../../send/framing/pictureRecipes'
import {
  framingKey,
  framingOf,
  isReframed,
  findStagedArt,
  pictureForAllTvs,
  versionForTv,
  type Framing,
  type StagedArt,
  type WallArt,
} from './wallArt'

const tvCountText = (count: number) => (count === 1 ? '1 TV' : `${count} TVs`)

export function sendButtonLabel(art: WallArt): string {
  if (pictureForAllTvs(art)) return 'Send to Wall'
  const count = art.queues.size
  const pieces = [...art.queues.values()].flat().length
  if (count === 0) return 'Send'
  return pieces === count ? `Send to ${tvCountText(count)}` : `Send ${pieces} pieces to ${tvCountText(count)}`
}

/** The request that makes the host send the art. Null if the user has given no art to any TV. */
export function buildWallSendRequest(wall: Wall, art: WallArt): WallSendRequest | null {
  const request = { wallId: wall.id, panels: wall.panels, setupName: sendNameOf(art) }
  const picture = pictureForAllTvs(art)
  const needsOtherFile = (panel: WallPanel) => picture && versionForTv(picture, panel).path !== picture.path
  if (picture && (art.arrangement === 'split' || !wall.panels.some(needsOtherFile))) {
    return {
      ...request,
      mode: art.arrangement === 'split' ? 'split' : 'same',
      imagePath: picture.path,
      framing: framingOf(art, null, picture.id),
      artwork: picture.source,
    }
  }
  const assignments = picture
    ? wall.panels.map((panel) => assignmentOf(picture, panel, null))
    : [...art.queues].flatMap(([tvKey, ids]) => {
        const panel = wall.panels.find((panel) => panel.tvKey === tvKey)
        return ids.flatMap((id) => {
          const piece = findStagedArt(art, id)
          const framing = art.framings.get(framingKey(tvKey, id)) ?? null
          return piece && panel ? assignmentOf(piece, panel, framing) : []
        })
      })
  return assignments.length > 0 ? { ...request, mode: 'assign', assignments } : null
}

export const recipientTvKeysOf = ({ mode, panels = [], assignments = [] }: WallSendRequest): TvKey[] => [
  ...new Set((mode === 'assign' ? assignments : panels).map(({ tvKey }) => tvKey)),
]

function assignmentOf(piece: StagedArt, panel: WallPanel, framing: Framing | null): WallAssignment {
  const version = versionForTv(piece, panel)
  return {
    tvKey: panel.tvKey,
    imagePath: version.path,
    framing,
    artwork:
      framing && isReframed(framing) ? withCrop(version, panel, framing) : recordedArtworkOf(piece, version),
  }
}

/**
 * The artwork that is recorded for a picture that the user hasn't reframed. Even if the TV gets another version, this
 * is the picture that the user has chosen, because syncs, automations and the TV badges in collections look for it.
 */
const recordedArtworkOf = ({ path, source }: StagedArt, version: StagedArt): Artwork =>
  // `pictureArea` only describes the chosen picture's own file: it is the part of that file inside the mat.
  version.path === path ? source : { ...source, pictureArea: null }

/** The record of a picture that the user has zoomed, or moved within the TV's screen. It contains the crop. */
function withCrop(piece: StagedArt, panel: WallPanel, framing: Framing): Artwork {
  const { width, height, part = FULL_CROP } = piece
  const box = splitImageAcrossWall([panel], width, height, framing)[0]!
  const cropSelection = {
    xPct: part.xPct + (part.widthPct * box.left) / width,
    yPct: part.yPct + (part.heightPct * box.top) / height,
    widthPct: (part.widthPct * box.width) / width,
    heightPct: (part.heightPct * box.height) / height,
  }
  return attachArtworkRecipe(piece.source, { orientationMode: panel.orientation, cropSelection })
}

/**
 * A name for the list of recent sends: the picture's name if all TVs will show the same picture, otherwise how many
 * different pictures they will show.
 */
function sendNameOf(art: WallArt): string {
  const picture = pictureForAllTvs(art)
  const shown = picture ? [picture] : [...art.queues.values()].map(([first]) => findStagedArt(art, first))
  const names = new Set(shown.flatMap((piece) => piece?.name || []))
  const [name] = names
  return names.size === 1 ? name! : `${names.size || 'Several'} artworks`
}

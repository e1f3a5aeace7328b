import type { Scene, SceneItem, SceneItemSource } from '../../shared/bridge/scenesAndWalls'
import { isSamePieceOnSameTv, type PieceWithTv } from './piecesWithTvs'
import { trimAndShortenName } from './savedRecords'

/**
 * A wall's scene that comes from the account. The host has added its owner, and has replaced the TV keys by those that
 * this computer uses.
 */
export interface CloudScene {
  id: string
  wallId: string
  name?: string | null
  createdAt?: string | null
  shownAt?: string | null
  tvs?: readonly CloudPiece[]
  /** The id of the user whose account has the scene. */
  owner?: string
}

export interface CloudPiece extends PieceWithTv {
  categoryId?: string | null
  thumbUrl?: string | null
}

/** Returns the original picture of a piece. Null if this computer doesn't know it. */
export type FindSource = (piece: CloudPiece) => SceneItemSource | null

/** Whether the scene was edited after it was last sent to the account. If it was never sent, any edit counts. */
export const hasUnsentEdit = ({ cloudSyncedAt, createdAt, updatedAt }: Scene): boolean =>
  updatedAt > (cloudSyncedAt ?? createdAt)

/** Returns the account's scene, together with what only this computer knows about it, such as its pictures' sources. */
export function mergeWithStoredScene(
  remote: CloudScene,
  stored: Scene | undefined,
  now: string,
  findSource: FindSource,
): Scene {
  const pieces = (remote.tvs ?? []).filter(({ tvKey, contentId }) => tvKey && contentId)
  const known = stored?.items ?? []
  // If an item's art was never sent to its TV, the account doesn't have the item. It is then taken from the stored
  // scene.
  const ahead = known.filter((item) => !item.contentId && !pieces.some(({ tvKey }) => tvKey === item.tvKey))
  return {
    id: remote.id,
    name: trimAndShortenName(remote.name) || stored?.name || 'Wall art',
    wallId: remote.wallId,
    emoji: stored?.emoji ?? null,
    color: stored?.color ?? null,
    createdAt: remote.createdAt || stored?.createdAt || now,
    updatedAt: stored?.updatedAt || now,
    shownAt: stored?.shownAt || remote.shownAt || null,
    cloudSyncedAt: now,
    owner: remote.owner,
    items: [
      ...pieces.map((piece) => {
        const same = known.find((item) => isSamePieceOnSameTv(item, piece))
        // If another computer has sent a deleted piece again, the piece has a new id, but still the same thumbnail.
        const own = same ?? known.find((item) => hasSameThumbnail(item, piece))
        const item = toSceneItem({ ...piece, version: piece.version || same?.version }, own)
        return { ...item, source: item.source ?? findSource(piece) }
      }),
      ...ahead,
    ],
  }
}

/**
 * Returns a scene's item for the piece. The last argument has what the account doesn't store: the TV's name, the
 * thumbnail's file and the original picture.
 */
export const toSceneItem = (
  { tvKey, contentId, categoryId, version, thumbUrl }: CloudPiece,
  { tvName, thumb, source }: Pick<SceneItem, 'tvName' | 'thumb' | 'source'> = unknownHere,
): SceneItem => ({
  tvKey,
  tvName,
  contentId,
  categoryId: categoryId || null,
  version: version || null,
  thumb,
  thumbUrl: thumbUrl || null,
  source,
})

const hasSameThumbnail = (item: SceneItem, { tvKey, thumbUrl }: CloudPiece): boolean =>
  item.tvKey === tvKey && Boolean(thumbUrl) && item.thumbUrl === thumbUrl

const unknownHere = { tvName: null, thumb: null, source: null }

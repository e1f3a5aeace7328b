import { isDeepStrictEqual } from 'node:util'
import type { Scene, SceneSaveItem } from '../../shared/bridge/scenesAndWalls'
import { isSamePieceOnSameTv } from './piecesWithTvs'

/** The owner of a scene that has pictures of several users. No account gets such a scene. */
const NOBODY = 'nobody'

/** Whether a user's account may get the scene. A scene without an owner may go to any account. */
export const isOwnOrUnowned = ({ owner }: Pick<Scene, 'owner'>, userId: string | null | undefined): boolean =>
  !owner || owner === userId

/**
 * Returns the owner of a scene after an edit: the user who added all its pictures, or `NOBODY` if several users did.
 * Only the owner's account gets the scene, so pictures of one user never reach another user's account.
 */
export function ownerAfterEdit(
  before: Scene | undefined,
  items: readonly SceneSaveItem[],
  userId: string | null | undefined,
): string | undefined {
  if (!before?.owner || !userId || before.owner === userId) return before?.owner
  const isKept = ({ tvKey, contentId, version, source }: SceneSaveItem) =>
    before.items.some((item) =>
      contentId
        ? isSamePieceOnSameTv(item, { tvKey, contentId, version })
        : item.tvKey === tvKey && isDeepStrictEqual(item.source, source),
    )
  const kept = items.filter(isKept).length
  return kept === 0 ? userId : kept === items.length ? before.owner : NOBODY
}

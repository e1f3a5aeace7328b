import type { TvKey } from '../../../../shared/tvKeys'
import { removeFromQueue } from '../queueChanges'
import {
  noArt,
  framingKey,
  pictureForAllTvs,
  isArtChosenPerTv,
  type StagedArt,
  type WallArt,
} from '../wallArt'

// Changes of the tray: the pictures that the user has chosen for the next send to the wall.

/** Selects pictures as file managers do. Clicking the only selected picture deselects it. */
export function selectInTray(art: WallArt, id: string, keys: { range: boolean; add: boolean }): WallArt {
  const ids = art.staged.map((piece) => piece.id)
  const from = art.anchor === null ? -1 : ids.indexOf(art.anchor)
  if (keys.range && from >= 0) {
    const to = ids.indexOf(id)
    const range = ids.slice(Math.min(from, to), Math.max(from, to) + 1)
    return withSelection(art, keys.add ? [...art.picked, ...range] : range)
  }
  const isPicked = art.picked.includes(id)
  if (keys.add) {
    const picked = isPicked ? art.picked.filter((one) => one !== id) : [...art.picked, id]
    return { ...withSelection(art, picked), anchor: id }
  }
  return { ...art, picked: isPicked && art.picked.length === 1 ? [] : [id], anchor: id }
}

export function withSelection(art: WallArt, ids: readonly string[]): WallArt {
  const picked = art.staged.flatMap(({ id }) => (ids.includes(id) ? [id] : []))
  const isSame = picked.length === art.picked.length && picked.every((id, index) => id === art.picked[index])
  return isSame ? art : { ...art, picked }
}

/**
 * Adds pictures to the tray. They replace a picture that all TVs would get, because only the tray's single picture can
 * span the wall. If the user is framing the art of a TV, ends that, so that the other TVs are no longer drawn faintly.
 */
export function addToTrayOrReplacePictureForAllTvs(art: WallArt, added: readonly StagedArt[]): WallArt {
  if (pictureForAllTvs(art)) return { ...noArt, staged: added }
  return { ...art, staged: [...art.staged, ...added], selected: null }
}

export function removeFromTrayAndQueues(art: WallArt, id: string): WallArt {
  if (pictureForAllTvs(art)) return noArt
  const without = [...art.queues.keys()].reduce((art, tvKey) => removeFromQueue(art, tvKey, id), art)
  return {
    ...without,
    staged: art.staged.filter((piece) => piece.id !== id),
    picked: art.picked.filter((one) => one !== id),
  }
}

/**
 * Removes all art after a send, including pictures that no TV got. If the user has changed the TVs' art since the send
 * began, removes only what was sent and is still framed in the same way.
 */
export function emptyTrayAfterSend(art: WallArt, sent: WallArt): WallArt {
  const sentParts = ['staged', 'arrangement', 'queues', 'framings'] as const
  if (sentParts.every((part) => art[part] === sent[part])) return noArt
  // The user has chosen or framed this picture for all TVs since the send began.
  if (pictureForAllTvs(art)) return art
  const isFramedAsSent = (key: string) => art.framings.get(key) === sent.framings.get(key)
  const sentTo = isArtChosenPerTv(sent) ? sent.queues : new Map<TvKey, readonly string[]>()
  const without = [...sentTo].reduce(
    (art, [tvKey, ids]) =>
      ids
        .filter((id) => isFramedAsSent(framingKey(tvKey, id)))
        .reduce((art, id) => removeFromQueue(art, tvKey, id), art),
    art,
  )
  const isSent = ({ id }: StagedArt) =>
    id === pictureForAllTvs(sent)?.id || [...sentTo.values()].some((ids) => ids.includes(id))
  const isWaiting = ({ id }: StagedArt) => [...without.queues.values()].some((ids) => ids.includes(id))
  const staged = without.staged.filter((piece) => !isSent(piece) || isWaiting(piece))
  return withSelection({ ...without, staged }, without.picked)
}

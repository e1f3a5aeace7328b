import { getArtworkStableId } from '../../../shared/automations/automationPictures'
import type { ArtworkSnapshot, RandomArtworkStep } from '../../../shared/bridge/automations'
import { isObject } from '../../../shared/jsonObject'
import { PictureUnavailable } from '../../images/downloads/downloadRetries'
import { cycleIdOf, type CyclePick } from './pictureCycles'
import type { OneTvRun, Panel, SeveralTvsRun } from './runOnTvs'

type RandomArtwork = RandomArtworkStep['params']

/** How many pictures are tried in one run. */
const MOST_PICKS = 5

/**
 * Sends a picked picture. If its website has deleted it, picks and sends another one, so that the TV still gets a new
 * picture. Over the years, websites delete some of the pictures in a collection.
 */
export async function sendPickOrAnother<Result>(
  pick: ArtworkSnapshot,
  pickAnother: () => Promise<ArtworkSnapshot>,
  send: (artwork: ArtworkSnapshot) => Promise<Result>,
): Promise<Result> {
  for (let picks = 1; ; picks++) {
    try {
      return await send(pick)
    } catch (error) {
      if (!(error instanceof PictureUnavailable) || picks === MOST_PICKS) throw error
    }
    pick = await pickAnother()
  }
}

/**
 * Picks one of the pictures that are stored in a random artwork step. With `repeatBehavior` "fair-rotation", each
 * picture is shown once before any repeats.
 */
export async function pickArtworkForOneTv(
  { host, automation, stepIndex, source, tv, log }: OneTvRun,
  { imagePool, randomSource = 'collections', repeatBehavior = 'allow-repeat' }: RandomArtwork,
): Promise<ArtworkSnapshot> {
  const details = (item: ArtworkSnapshot) => ({
    source,
    tv,
    artworkTitle: stepArtworkLabel(item),
    randomSource,
    repeatBehavior,
  })
  if (repeatBehavior !== 'fair-rotation') {
    const item = pickRandomArtwork(imagePool)
    log('random-artwork-selected', details(item))
    return item
  }
  const pool = Array.isArray(imagePool) ? imagePool.filter(isObject) : []
  if (pool.length === 0) throw new Error('This random artwork schedule does not have any saved images.')
  const pick = await host.pictureCycles.pickNext(cycleIdOf(automation, stepIndex), pool, getArtworkStableId)
  if (!pick.item) throw new Error('This random artwork schedule has an invalid image pool.')
  log('random-artwork-selected', { ...details(pick.item), ...cycleFieldsForLog(pick) })
  return pick.item
}

/**
 * Picks one of the stored pictures for each TV. Two TVs get the same picture only if there are fewer pictures than TVs.
 * With `repeatBehavior` "fair-rotation", the TVs share one cycle, in which each picture is shown once before any
 * repeats.
 */
export async function pickArtworkForSeveralTvs(
  { host, cycleId }: SeveralTvsRun,
  { imagePool, repeatBehavior }: RandomArtwork,
  tvs: readonly Panel[],
): Promise<ArtworkSnapshot[]> {
  const pool = Array.isArray(imagePool) ? imagePool.filter(isObject) : []
  if (pool.length === 0) throw new Error('This action has no artwork to choose from.')
  if (repeatBehavior !== 'fair-rotation') {
    let left = pool
    return tvs.map(() => {
      const picked = pickRandomArtwork(left.length > 0 ? left : pool)
      left = left.filter((one) => getArtworkStableId(one) !== getArtworkStableId(picked))
      return picked
    })
  }
  const tvKeys = tvs.map(({ tvKey }) => tvKey)
  const picks = await host.pictureCycles.pickNextForTvs(cycleId, pool, getArtworkStableId, tvKeys)
  if (picks.length === 0) throw new Error('This action has no artwork to choose from.')
  return picks
}

export const cycleFieldsForLog = ({ cursor, cycleLength }: CyclePick<unknown>) => ({
  rotationCursor: cursor,
  rotationCycleLength: cycleLength,
})

/**
 * The name of a picture in logs and messages. The picture is one that an automation has stored, or a piece on a TV.
 */
export function stepArtworkLabel(
  artwork:
    | {
        title?: string | null
        file_name?: string | null
        name?: string | null
        content_id?: string | null
        collectionName?: string | null
      }
    | null
    | undefined,
): string {
  const { title, file_name, name, content_id, collectionName } = artwork ?? {}
  return title || file_name || name || content_id || collectionName || 'scheduled artwork'
}

const anyOf = <T>(list: readonly T[]): T => list[Math.floor(Math.random() * list.length)]!

export function pickRandomArtwork<T>(list: readonly T[] | null | undefined): T {
  if (!Array.isArray(list) || list.length === 0) {
    throw new Error('This random artwork schedule does not have any saved images.')
  }
  const usable = (list as T[]).filter(isObject) as T[]
  if (usable.length === 0) throw new Error('This random artwork schedule has an invalid image pool.')
  return anyOf(usable)
}

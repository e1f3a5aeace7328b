import { readArtwork } from '../../shared/artworkRecords'
import { getArtworkStableId } from '../../shared/automationPictures'
import type { ArtworkSnapshot, ArtworkSpread, RandomArtworkStep } from '../../shared/bridge/automations'
import type { WallPanel } from '../../shared/bridge/settings'
import type { TvArtItem } from '../../shared/bridge/tv'
import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import { findArtworkOnTv } from './artworkOnTv'
import { normalizeArtModeStatusValue } from '../tv/art/artModeState'
import type { ClaimTv } from '../tv/art/artChoices'
import { isInArtMode } from '../tv/art/isInArtMode'
import { uniqueTvArt } from '../tv/art/artCategories'
import { deleteThumbnails } from '../walls/wallSends'
import { cycleIdOf, type CyclePick } from './pictureCycles'
import { saveStepArtworkToTempFile, renderStepArtworkForPanel } from './saveStepArtworkToTempFile'
import {
  connectionOrNull,
  notConnectedResult,
  runOnEachTv,
  type OneTvRun,
  type Panel,
  type SeveralTvsRun,
  type StepResult,
} from './runOnTvs'

type RandomArtwork = RandomArtworkStep['params']

const noTvArt = 'There is no artwork available on the primary TV for this automation.'

/**
 * Sends a picture to one TV, unless the TV has it already. Shows it only if the TV is in Art Mode, so that no programme
 * is interrupted.
 */
export async function sendAndShowArtwork(run: OneTvRun, artwork: ArtworkSnapshot) {
  const { host, tv, source, log } = run
  const claim = host.artChoices.begin()
  const title = stepArtworkLabel(artwork)
  const held = artwork && (await findArtworkOnTv(host, run.connection(), tv.orientation, artwork))
  const result = held
    ? {
        ...{ success: true, skippedDuplicate: true },
        ...{ content_id: held.contentId, category_id: held.categoryId, version: held.version },
      }
    : await upload(run, artwork)
  const { content_id: contentId, category_id: categoryId = null, version } = result
  if (!contentId) throw new Error(`Failed to upload ${title} to the TV`)
  const outcome = await selectPieceIfStillWanted(run, { contentId, categoryId, version, title }, claim)
  const event = outcome.displayed ? 'scheduled-artwork-displayed' : 'scheduled-artwork-staged'
  log(event, { source, tv, artworkTitle: title, contentId, categoryId })
  return { ...result, artworkTitle: title, ...outcome }
}

async function upload({ host, tv, wakeReason }: OneTvRun, artwork: ArtworkSnapshot) {
  const file = await renderStepArtworkForPanel(host, artwork, tv)
  try {
    return await host.uploads.send(file, tv, { artwork: readArtwork(artwork), attempts: 3, wakeReason })
  } finally {
    await host.files.deleteTemp(file)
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
  const pick = await host.pictureCycles.pickNext(
    cycleIdOf(automation, stepIndex),
    pool as ArtworkSnapshot[],
    getArtworkStableId,
  )
  if (!pick.item) throw new Error('This random artwork schedule has an invalid image pool.')
  log('random-artwork-selected', { ...details(pick.item), ...cycleDetails(pick) })
  return pick.item
}

/**
 * Shows a random piece that is already on the TV. The piece on the screen is chosen again only if the TV has no other.
 */
export async function showRandomPiece(run: OneTvRun, { repeatBehavior }: RandomArtwork) {
  const { host, automation, stepIndex, connection, log, tv } = run
  const claim = host.artChoices.begin()
  const [list, current] = await Promise.all([
    connection().art.getArtList({ throwOnError: true }),
    connection()
      .art.getCurrentArt()
      .catch(() => null),
  ])
  const art = uniqueTvArt(list)
  if (art.length === 0) throw new Error(noTvArt)
  const shownId = current?.content_id ?? current?.contentId
  const others = art.length > 1 ? art.filter(({ content_id }) => content_id !== shownId) : art
  const details = { source: 'tv-library', tv }
  const event = 'random-tv-artwork-selected'

  let item: TvArtItem
  if (repeatBehavior === 'fair-rotation') {
    const next = () =>
      host.pictureCycles.pickNext(cycleIdOf(automation, stepIndex), art, ({ content_id }) => content_id)
    let pick = await next()
    if (pick.item?.content_id === shownId && art.length > 1) pick = await next()
    if (!pick.item) throw new Error(noTvArt)
    item = pick.item
    const fair = { repeatBehavior, artworkCount: art.length, ...cycleDetails(pick) }
    log(event, { ...details, ...pieceDetails(item), ...fair })
  } else {
    item = pickRandomArtwork(others)
    log(event, { ...details, ...pieceDetails(item), artworkCount: others.length })
  }

  const { artworkTitle: title, contentId, categoryId } = pieceDetails(item)
  if (!contentId) throw new Error('The selected TV artwork is missing a content id.')
  const outcome = await selectPieceIfStillWanted(
    run,
    { contentId, categoryId, version: item.image_date, title },
    claim,
  )
  return {
    success: true,
    content_id: contentId,
    category_id: categoryId,
    artworkTitle: title,
    selectedExisting: true,
    ...outcome,
  }
}

const pieceDetails = (item: TvArtItem) => ({
  artworkTitle: stepArtworkLabel(item),
  contentId: item.content_id,
  categoryId: item.category_id ?? null,
})

const cycleDetails = ({ cursor, cycleLength }: CyclePick<unknown>) => ({
  rotationCursor: cursor,
  rotationCycleLength: cycleLength,
})

interface Piece {
  contentId: string
  categoryId: string | null
  version?: string | null
  title: string
}

/**
 * Selects a piece on a TV, and returns whether the TV shows it now or why not. A TV that isn't in Art Mode shows it only
 * when Art Mode begins. Does nothing if other art was chosen for the TV after `claim` was created.
 */
async function selectPieceIfStillWanted(
  run: OneTvRun,
  { contentId, categoryId, version, title }: Piece,
  claim: ClaimTv,
): Promise<{ displayed: boolean; reason?: 'other-art-chosen' | 'waits-for-art-mode' }> {
  const isShown = await isArtShown(run)
  if (!claim(run.connection().getTvKey())) return { displayed: false, reason: 'other-art-chosen' }
  if (isShown)
    await run.host.pieceActions.show(run.connection(), { contentId, categoryId, version, title }, claim)
  else await run.connection().art.selectImage(contentId, categoryId, false, version)
  return isShown ? { displayed: true } : { displayed: false, reason: 'waits-for-art-mode' }
}

/** Whether the TV is in Art Mode. False if this isn't known, so that no programme is interrupted. */
async function isArtShown({ connection, source, tv, log }: OneTvRun): Promise<boolean> {
  try {
    const artModeValue = normalizeArtModeStatusValue(await connection().settings.getArtmodeStatus())
    const shouldShow = artModeValue === 'on'
    log('artmode-status-checked', { source, tv, artModeValue, shouldShow })
    return shouldShow
  } catch (error) {
    log('artmode-status-check-failed', { source, tv, error: messageOf(error) })
    return false
  }
}

/**
 * Sends pictures to several TVs. With the spread "different", each TV gets its own picture from `pick`. Otherwise, all
 * TVs get the same picture, or each TV of a wall gets a part of it.
 */
export async function sendAndShowArtworkOnSeveralTvs(
  run: SeveralTvsRun,
  spread: ArtworkSpread,
  pick: (tvs: readonly Panel[]) => Promise<ArtworkSnapshot[]>,
): Promise<StepResult[]> {
  const { panels, wall } = run
  const claim = run.host.artChoices.begin()
  const { ready, skipped } = await splitByArtMode(run)
  if (ready.length === 0) return skipped
  if (spread === 'different') {
    // Picks pictures only for TVs that are on. Otherwise, the cycle would count pictures as shown that weren't.
    const isOn = ({ tvKey }: Panel) => connectionOrNull(run.host, tvKey) !== null
    const on = ready.filter(isOn)
    const picks = on.length > 0 ? await pick(on) : []
    const sends = on.map((panel, index) =>
      sendToPanels(run, picks[index]!, [panel], 'same', claim).catch((error: unknown): StepResult[] => [
        { tvKey: panel.tvKey, success: false, error: messageOf(error) },
      ]),
    )
    const off = ready.filter((panel) => !on.includes(panel)).map(({ tvKey }) => notConnectedResult(tvKey))
    return [...(await Promise.all(sends)).flat(), ...off, ...skipped]
  }
  const isSplit = spread === 'split' && wall !== null
  // A picture that is split across a wall needs all its TVs. If one of them isn't in Art Mode, it may be showing a
  // programme, so the whole wall is skipped.
  if (isSplit && skipped.length > 0) {
    return panels.map(({ tvKey }) => ({ tvKey, success: true, skipped: true, reason: 'wall-in-use' }))
  }
  const [artwork] = await pick(ready.slice(0, 1))
  return [...(await sendToPanels(run, artwork!, ready, isSplit ? 'split' : 'same', claim)), ...skipped]
}

async function sendToPanels(
  { host, wakeReason }: SeveralTvsRun,
  artwork: ArtworkSnapshot,
  panels: readonly Panel[],
  mode: 'split' | 'same',
  claim: ClaimTv,
): Promise<StepResult[]> {
  const shown = mode === 'same' && (await showIfOnAllTvs(host, artwork, panels, claim))
  if (shown) return shown
  const imagePath = await saveStepArtworkToTempFile(host, artwork)
  try {
    const request = { panels: panels as WallPanel[], mode, imagePath, artwork: readArtwork(artwork) }
    const outcomes = await host.wallSends.sendAndShowOnWall(request, {
      wakeReason,
      claim,
      waitsForArtMode: true,
    })
    // The thumbnails of these pictures aren't needed. They are meant for a wall's list of recent sends, in which
    // automations don't appear.
    deleteThumbnails(outcomes)
    return outcomes
  } finally {
    await host.files.deleteTemp(imagePath)
  }
}

/**
 * Shows an artwork if all these TVs have it already. Otherwise does nothing and returns null. If other art was chosen
 * for a TV after `claim` was created, the TV keeps that art.
 */
async function showIfOnAllTvs(
  host: Pick<Host, 'library' | 'pieceActions' | 'pool' | 'sentArt'>,
  artwork: ArtworkSnapshot,
  panels: readonly Panel[],
  claim: ClaimTv,
): Promise<StepResult[] | null> {
  const pieces = await Promise.all(
    panels.map(({ tvKey, orientation }) => {
      const connection = connectionOrNull(host, tvKey)
      return connection && findArtworkOnTv(host, connection, orientation, artwork)
    }),
  )
  if (!pieces.every((piece) => piece !== null)) return null
  return runOnEachTv(host, panels, async (tv, index) => {
    if (claim(tv.getTvKey())) await host.pieceActions.show(tv, pieces[index]!, claim)
  })
}

/**
 * Picks one of the stored pictures for each TV. With `repeatBehavior` "fair-rotation", the TVs share one cycle, in which
 * each picture is shown once before any repeats.
 */
export async function pickArtworkForSeveralTvs(
  { host, cycleId }: SeveralTvsRun,
  { imagePool, repeatBehavior }: RandomArtwork,
  tvs: readonly Panel[],
): Promise<ArtworkSnapshot[]> {
  const pool = Array.isArray(imagePool) ? imagePool.filter(isObject) : []
  if (pool.length === 0) throw new Error('This action has no artwork to choose from.')
  return repeatBehavior === 'fair-rotation'
    ? host.pictureCycles.pickNextForTvs(
        cycleId,
        pool as ArtworkSnapshot[],
        getArtworkStableId,
        tvs.map(({ tvKey }) => tvKey),
      )
    : tvs.map(() => pickRandomArtwork(pool as ArtworkSnapshot[]))
}

/** Shows a random piece on each TV, chosen from the pieces that this TV has already. */
export async function showRandomPieceOnEachTv(
  run: SeveralTvsRun,
  { repeatBehavior }: RandomArtwork,
): Promise<StepResult[]> {
  const claim = run.host.artChoices.begin()
  const { ready, skipped } = await splitByArtMode(run)
  const results = await runOnEachTv(run.host, ready, async (tv) => {
    const art = uniqueTvArt(await tv.art.getArtList({ forceRefresh: true, throwOnError: true }))
    if (art.length === 0) throw new Error('There is no artwork available on the TV.')
    // Each TV has a cycle of its own, because it has its own pieces.
    const cycleId = `${run.cycleId}#${tv.getTvKey()}`
    const fair =
      repeatBehavior === 'fair-rotation' &&
      (await run.host.pictureCycles.pickNext(cycleId, art, ({ content_id }) => content_id)).item
    const { content_id, category_id, image_date } = fair || pickRandomArtwork(art)
    if (claim(tv.getTvKey())) await tv.art.selectImage(content_id, category_id, true, image_date)
  })
  return [...results, ...skipped]
}

/**
 * Separates TVs in Art Mode (`ready`) from TVs that may be showing a programme (`skipped`). Disconnected TVs count as
 * ready, because the step reports an error for them later.
 */
async function splitByArtMode({
  host,
  panels,
}: SeveralTvsRun): Promise<{ ready: Panel[]; skipped: StepResult[] }> {
  const isReady = await Promise.all(
    panels.map(async ({ tvKey }) => {
      const connection = connectionOrNull(host, tvKey)
      return !connection || isInArtMode(connection)
    }),
  )
  return {
    ready: panels.filter((_, index) => isReady[index]),
    skipped: panels
      .filter((_, index) => !isReady[index])
      .map(({ tvKey }) => ({ tvKey, success: true, skipped: true, reason: 'not-in-art-mode' })),
  }
}

/**
 * The name of a picture in logs and messages. The picture is one that an automation has stored, or a piece on a TV.
 */
function stepArtworkLabel(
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

function pickRandomArtwork<T>(list: readonly T[] | null | undefined): T {
  if (!Array.isArray(list) || list.length === 0) {
    throw new Error('This random artwork schedule does not have any saved images.')
  }
  const usable = (list as T[]).filter(isObject) as T[]
  if (usable.length === 0) throw new Error('This random artwork schedule has an invalid image pool.')
  return anyOf(usable)
}

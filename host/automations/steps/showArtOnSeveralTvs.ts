import type { Artwork } from '../../../shared/artwork'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { ArtworkSnapshot, ArtworkSpread, RandomArtworkStep } from '../../../shared/bridge/automations'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { WallPanel } from '../../../shared/bridge/settings'
import { isCollageRecipe } from '../../../shared/collageLayouts'
import { messageOf } from '../../../shared/messageOf'
import type { TvKey } from '../../../shared/tvKeys'
import type { Host } from '../../host'
import { uniqueTvArt } from '../../tv/art/artCategories'
import type { ClaimTv } from '../../tv/art/artChoices'
import { isInArtModeIfKnown } from '../../tv/art/isInArtMode'
import { deleteThumbnails } from '../../walls/wallSends'
import { findArtworkOnTv, type ArtworkOnTv } from './artworkOnTv'
import { pickRandomArtwork, sendPickOrAnother } from './pickStepArtwork'
import {
  connectionOrNull,
  notConnectedResult,
  runOnEachTv,
  type Panel,
  type SeveralTvsRun,
  type StepResult,
} from './runOnTvs'
import { saveStepArtworkFillingPanelToTempFile, saveStepArtworkToTempFile } from './saveStepArtworkToTempFile'

/**
 * Sends pictures to several TVs. With the spread "different", each TV gets its own picture from `pick`. Otherwise, all
 * TVs get the same picture, or each TV of a wall gets a part of it.
 */
export async function sendAndShowOnTvsInArtMode(
  run: SeveralTvsRun,
  spread: ArtworkSpread,
  pick: (tvs: readonly Panel[]) => Promise<ArtworkSnapshot[]>,
): Promise<StepResult[]> {
  const { panels, wall } = run
  const claim = run.host.artChoices.begin()
  const { ready, skipped } = await splitByArtMode(run)
  if (ready.length === 0) return skipped
  const send = (artwork: ArtworkSnapshot, tvs: readonly Panel[], mode: 'split' | 'same') =>
    sendPickOrAnother(
      artwork,
      async () => (await pick(tvs.slice(0, 1)))[0]!,
      (picked) => sendToPanels(run, picked, tvs, mode, claim),
    )
  if (spread === 'different') {
    // Picks pictures only for TVs that are on, because the cycle counts each picked picture as shown.
    const isOn = ({ tvKey }: Panel) => connectionOrNull(run.host, tvKey) !== null
    const on = ready.filter(isOn)
    const picks = on.length > 0 ? await pick(on) : []
    const sends = on.map((panel, index) =>
      send(picks[index]!, [panel], 'same').catch((error: unknown): StepResult[] => [
        { tvKey: panel.tvKey, success: false, error: messageOf(error) },
      ]),
    )
    const off = ready.filter((panel) => !on.includes(panel)).map(({ tvKey }) => notConnectedResult(tvKey))
    return [...(await Promise.all(sends)).flat(), ...off, ...skipped]
  }
  const isSplit = spread === 'split' && wall !== null && panels.length > 1
  // A picture that is split across a wall needs all its TVs. If one of them isn't in Art Mode, it may be showing a
  // programme, so the whole wall is skipped.
  if (isSplit && skipped.length > 0) {
    const isInUse = skipped.some(({ reason }) => reason === 'not-in-art-mode')
    const reason = isInUse ? 'wall-in-use' : 'wall-may-be-in-use'
    return panels.map(({ tvKey }) => ({ tvKey, success: true, skipped: true, reason }))
  }
  const [artwork] = await pick(ready.slice(0, 1))
  return [...(await send(artwork!, ready, isSplit ? 'split' : 'same')), ...skipped]
}

async function sendToPanels(
  { host, wakeReason }: SeveralTvsRun,
  artwork: ArtworkSnapshot,
  panels: readonly Panel[],
  mode: 'split' | 'same',
  claim: ClaimTv,
): Promise<StepResult[]> {
  const pieces =
    mode === 'same' ? await findPiecesOnTvs(host, artwork, panels) : new Map<TvKey, ArtworkOnTv>()
  // Downloads nothing if all TVs have the artwork, because its source may be offline.
  if (pieces.size === panels.length) {
    return runOnEachTv(host, panels, async (tv, index) => {
      if (claim(tv.getLastTvKey()))
        await host.pieceActions.showAndCancelEarlierChoices(tv, pieces.get(panels[index]!.tvKey)!, claim)
    })
  }
  const pictures = await saveStepArtworkForPanels(host, artwork, panels, mode)
  try {
    const assignments = panels.map(({ tvKey }, index) => ({ tvKey, ...pictures[index]! }))
    const request = mode === 'split' ? { ...assignments[0], mode } : { assignments, mode: 'assign' as const }
    const outcomes = await host.wallSends.sendAndShowOnWall(
      { ...request, panels: panels as WallPanel[] },
      { wakeReason, claim, showsOnlyInArtMode: true, piecesOnTvs: pieces },
    )
    // The thumbnails of these pictures aren't needed. They are meant for a wall's list of recent sends, in which
    // automations don't appear.
    deleteThumbnails(outcomes)
    return outcomes
  } finally {
    const files = new Set(pictures.map(({ imagePath }) => imagePath))
    await Promise.all([...files].map((file) => host.files.deleteTemp(file)))
  }
}

/**
 * Returns a temporary file and its artwork for each panel. Pictures from the web need only one file, which is cropped
 * for each panel when it is sent. Collages and files of this computer may have been made for one orientation, so they
 * get a file for each orientation.
 */
async function saveStepArtworkForPanels(
  host: SeveralTvsRun['host'],
  artwork: ArtworkSnapshot,
  panels: readonly Panel[],
  mode: 'split' | 'same',
): Promise<{ imagePath: string; artwork: Artwork }[]> {
  const picture = artworkFromRecord(artwork)
  if (mode === 'same' && (picture.localPath || isCollageRecipe(picture.recipe))) {
    const files = new Map<Orientation, string>()
    for (const { orientation } of panels) {
      if (files.has(orientation)) continue
      files.set(orientation, await saveStepArtworkFillingPanelToTempFile(host, artwork, { orientation }))
    }
    return panels.map(({ orientation }) => ({ imagePath: files.get(orientation)!, artwork: picture }))
  }
  const whole = mode === 'split' && (await host.tvFiles.downloadWholeUnlessFramedByUser(picture))
  const sent = whole || { imagePath: await saveStepArtworkToTempFile(host, artwork), artwork: picture }
  return panels.map(() => sent)
}

/** Finds the artwork's piece on each of these TVs that has the artwork already. */
async function findPiecesOnTvs(
  host: Pick<Host, 'library' | 'pool' | 'sentArt'>,
  artwork: ArtworkSnapshot,
  panels: readonly Panel[],
): Promise<Map<TvKey, ArtworkOnTv>> {
  const pieces = new Map<TvKey, ArtworkOnTv>()
  await Promise.all(
    panels.map(async ({ tvKey, orientation }) => {
      const connection = connectionOrNull(host, tvKey)
      const piece = connection && (await findArtworkOnTv(host, connection, orientation, artwork))
      if (piece) pieces.set(tvKey, piece)
    }),
  )
  return pieces
}

/** Shows a random piece on each TV, chosen from the pieces that this TV has already. */
export async function showRandomPieceOnTvsInArtMode(
  run: SeveralTvsRun,
  { repeatBehavior }: RandomArtworkStep['params'],
): Promise<StepResult[]> {
  const claim = run.host.artChoices.begin()
  const { ready, skipped } = await splitByArtMode(run)
  const results = await runOnEachTv(run.host, ready, async (tv) => {
    const art = uniqueTvArt(await tv.art.getArtListOrThrow({ forceRefresh: true, expectsArt: true }))
    if (art.length === 0) throw new Error('There is no artwork available on the TV.')
    // Each TV has a cycle of its own, because it has its own pieces.
    const cycleId = `${run.cycleId}#${tv.getLastTvKey()}`
    const fair =
      repeatBehavior === 'fair-rotation' &&
      (await run.host.pictureCycles.pickNext(cycleId, art, ({ content_id }) => content_id)).item
    const { content_id, category_id, image_date } = fair || pickRandomArtwork(art)
    if (claim(tv.getLastTvKey())) await tv.art.selectImage(content_id, category_id, true, image_date)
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
  const ready: Panel[] = []
  const skipped: StepResult[] = []
  const artModes = await Promise.all(
    panels.map(async ({ tvKey }) => {
      const connection = connectionOrNull(host, tvKey)
      return !connection || isInArtModeIfKnown(connection)
    }),
  )
  for (const [index, panel] of panels.entries()) {
    const isInArtMode = artModes[index]
    const reason = isInArtMode === false ? 'not-in-art-mode' : 'art-mode-unknown'
    if (isInArtMode) ready.push(panel)
    else skipped.push({ tvKey: panel.tvKey, success: true, skipped: true, reason })
  }
  return { ready, skipped }
}

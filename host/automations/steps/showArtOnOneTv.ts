import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { ArtworkSnapshot, RandomArtworkStep } from '../../../shared/bridge/automations'
import type { TvArtItem } from '../../../shared/bridge/tv'
import { messageOf } from '../../../shared/messageOf'
import { uniqueTvArt } from '../../tv/art/artCategories'
import type { ClaimTv } from '../../tv/art/artChoices'
import { normalizeArtModeStatusValue } from '../../tv/art/artModeState'
import { findArtworkOnTv } from './artworkOnTv'
import { cycleFieldsForLog, pickRandomArtwork, stepArtworkLabel } from './pickStepArtwork'
import { cycleIdOf } from './pictureCycles'
import type { OneTvRun } from './runOnTvs'
import { saveStepArtworkFillingPanelToTempFile } from './saveStepArtworkToTempFile'

const noTvArt = 'There is no artwork available on the primary TV for this automation.'

/**
 * Sends a picture to one TV, unless the TV has it already. If the TV isn't in Art Mode, it shows the picture only when
 * Art Mode begins, so that no programme is interrupted.
 */
export async function sendArtworkAndShowIfInArtMode(run: OneTvRun, artwork: ArtworkSnapshot) {
  const { host, tv, source, log } = run
  const claim = host.artChoices.begin()
  const title = stepArtworkLabel(artwork)
  const held = artwork && (await findArtworkOnTv(host, run.connection(), tv.orientation, artwork))
  const result = held
    ? {
        success: true,
        skippedDuplicate: true,
        content_id: held.contentId,
        category_id: held.categoryId,
        version: held.version,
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
  const file = await saveStepArtworkFillingPanelToTempFile(host, artwork, tv)
  try {
    return await host.uploads.sendUnlessOnTv(file, tv, {
      artwork: artworkFromRecord(artwork),
      attempts: 3,
      wakeReason,
    })
  } finally {
    await host.files.deleteTemp(file)
  }
}

/**
 * Shows a random piece that is already on the TV. The piece on the screen is chosen again only if the TV has no other.
 */
export async function showRandomPieceIfInArtMode(
  run: OneTvRun,
  { repeatBehavior }: RandomArtworkStep['params'],
) {
  const { host, automation, stepIndex, connection, log, tv } = run
  const claim = host.artChoices.begin()
  const [list, current] = await Promise.all([
    connection().art.getArtListOrThrow({ expectsArt: true }),
    connection()
      .art.getSelectedPiece()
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
    const fair = { repeatBehavior, artworkCount: art.length, ...cycleFieldsForLog(pick) }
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

interface Piece {
  contentId: string
  categoryId: string | null
  version?: string | null
  title: string
}

/**
 * Selects a piece on a TV, and returns whether the TV shows it now or why not. A TV that isn't in Art Mode shows it
 * only when Art Mode begins. If it isn't known whether the TV is in Art Mode, no reason is returned. Does nothing if
 * other art was chosen for the TV after `claim` was created.
 */
async function selectPieceIfStillWanted(
  run: OneTvRun,
  { contentId, categoryId, version, title }: Piece,
  claim: ClaimTv,
): Promise<{ displayed: boolean; reason?: 'other-art-chosen' | 'waits-for-art-mode' }> {
  const isArtShown = await askForArtModeAndLog(run)
  if (!claim(run.connection().getLastTvKey())) return { displayed: false, reason: 'other-art-chosen' }
  if (isArtShown)
    await run.host.pieceActions.showAndCancelEarlierChoices(
      run.connection(),
      { contentId, categoryId, version, title },
      claim,
    )
  else await run.connection().art.selectImage(contentId, categoryId, false, version)
  return { displayed: isArtShown === true, ...(isArtShown === false && { reason: 'waits-for-art-mode' }) }
}

/** Whether the TV is in Art Mode. Null if this isn't known. */
async function askForArtModeAndLog({ connection, source, tv, log }: OneTvRun): Promise<boolean | null> {
  try {
    const artModeValue = normalizeArtModeStatusValue(
      await connection().settings.getArtmodeStatusOrLastKnown(),
    )
    const shouldShow = artModeValue === 'on'
    log('artmode-status-checked', { source, tv, artModeValue, shouldShow })
    return artModeValue === null ? null : shouldShow
  } catch (error) {
    log('artmode-status-check-failed', { source, tv, error: messageOf(error) })
    return null
  }
}

import { readTarget, stepsOf } from '../../shared/automationActions'
import type { Artwork } from '../../shared/artwork'
import type { RandomArtworkStep, Schedule, SyncCollectionStep } from '../../shared/bridge/automations'
import type { ArtworkSnapshot } from '../../shared/bridge/automations'
import type { TvSyncStatus } from '../../shared/bridge/library'
import type { SavedTv } from '../../shared/bridge/settings'
import type { TvArtItem } from '../../shared/bridge/tv'
import { getArtworkStableId } from '../../shared/artworkStableId'
import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import { NOT_CONNECTED } from '../../shared/notConnected'
import { SerialQueue } from '../../shared/serialQueue'
import type { Host } from '../host'
import { normalizeArtModeStatusValue } from '../tv/art/artItems'
import { uniqueTvArt } from '../tv/art/tvArtSelection'
import { buildTvDeviceKey, getTvDisplayName, poolKeyOf } from '../tv/identity'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { withCurrentPictures } from './currentPictures'
import type { FairPick } from './rotationStateService'
import { needsStepRunner, runSteps } from './runSteps'
import { executionLog, type LogExecution } from './executionLog'
import {
  getScheduledArtworkLabel,
  pickRandomScheduledArtwork,
  prepareScheduledArtworkUpload,
} from './scheduledArtwork'
import type { ActionExecutor, RunContext } from './schedulerService'
import { stepDependencies } from './stepDependencies'
import { tvCommandOf } from './tvCommands'

const noTvArt = 'There is no artwork available on the primary TV for this automation.'

/** One run on one TV. */
interface Run {
  schedule: Schedule
  source: RunContext['source']
  tv: SavedTv
  /** The TV's own connection, for one request. */
  connection(): SimpleTvConnection
  log: LogExecution
}

/** Carries out what automations are for, one run after another. */
export function createActionExecutor(host: Host): ActionExecutor {
  const { settings, windowServices, tvConnections } = host
  const runs = new SerialQueue()

  async function executeOnOneTv(schedule: Schedule, { source }: RunContext): Promise<unknown> {
    const log = executionLog(host.errorLog, schedule)
    log('action-dispatch', { source })
    const tv = await resolveScheduledTargetTv(host, schedule, log)
    await connect(host, tv, log)
    const connection = () => tvConnections.to(tv)
    return runOnTv(host, { schedule, source, tv: tvConnections.recordOf(tv) as SavedTv, connection, log })
  }

  return (stored, context) =>
    runs.run(async () => {
      const schedule = await withCurrentPictures(host, stored)
      if (!needsStepRunner(schedule)) return executeOnOneTv(schedule, context)
      const steps = stepsOf(schedule.action).map(({ type }) => type)
      const { kind: target } = readTarget(schedule)
      executionLog(host.errorLog, schedule)('action-dispatch', { source: context.source, steps, target })
      const { selectedTVs } = (await settings.getSettings()).tv
      await windowServices.pool?.waitForConnections(selectedTVs.map(poolKeyOf))
      return runSteps(
        schedule,
        stepDependencies(host, (step) => executeOnOneTv(step, context)),
      )
    })
}

async function resolveScheduledTargetTv(host: Host, schedule: Schedule, log: LogExecution): Promise<SavedTv> {
  const { selectedTVs, primaryTvIp, autoReconnectEnabled } = (await host.settings.getSettings()).tv
  const { targetType, targetDeviceKey } = schedule
  const persistedSelectedTvCount = selectedTVs.length
  if (targetType === 'specific-tv') {
    const tv = targetDeviceKey && selectedTVs.find((saved) => buildTvDeviceKey(saved) === targetDeviceKey)
    if (tv) return tv
    log('missing-target-tv', { targetDeviceKey, persistedSelectedTvCount })
    throw new Error('The TV assigned to this automation is no longer available')
  }
  if (targetType !== 'primary-tv') throw new Error('Automation target is not supported')
  const primary = await host.settings.getPrimaryTv()
  if (primary) return primary
  log('missing-primary-tv', {
    persistedPrimaryTvIp: primaryTvIp,
    persistedSelectedTvCount,
    persistedSelectedTvs: selectedTVs.map(({ ip, name }) => ({ ip, name })),
    autoReconnectEnabled,
  })
  throw new Error('Set a primary TV before running automations')
}

async function connect(
  { windowServices, tvConnections }: Host,
  tv: SavedTv,
  log: LogExecution,
): Promise<void> {
  const { pool } = windowServices
  if (!pool) throw new Error('The main window must be initialized before schedules can run')
  const note = (event: string) => {
    const state = pool.status().find(({ tvKey }) => tvKey === poolKeyOf(tv))?.state
    log(event, { tv, connectionState: state ?? 'disconnected' })
  }
  if (tvConnections.isConnected(tv)) return note('tv-connection-ready')
  // It would ask its viewer once more, over the art.
  if (tvConnections.hasRefused(tv)) {
    const name = getTvDisplayName(tv)
    throw new Error(`${name} hasn't let Orvella in. Open it in Orvella, connect, and choose Allow on the TV.`)
  }
  note('tv-connection-attempt')
  const onQuestion = () => note('tv-connection-waiting-for-authorization')
  await tvConnections.reach(tv, { onQuestion }).catch((error: unknown) => {
    throw messageOf(error) === NOT_CONNECTED
      ? new Error('Could not authorize the TV connection for this schedule')
      : error
  })
  note('tv-connection-authorized')
}

async function runOnTv(host: Host, run: Run): Promise<unknown> {
  const { action } = run.schedule
  const command = action.type === 'sequence' ? null : tvCommandOf(action)
  if (command) return command(run.connection())
  switch (action.type) {
    case 'display-specific-artwork':
      return uploadScheduledArtworkToTv(host, run, action.params.artwork)
    case 'display-random-artwork':
      return action.params.randomSource === 'tv-tracking'
        ? showOwnArt(host, run, action.params)
        : uploadScheduledArtworkToTv(host, run, await pickFromPool(host, run, action.params))
    case 'sync-collection':
      return syncCollection(host, run, action.params)
    default:
      throw new Error(`Unsupported schedule action: ${action.type}`)
  }
}

/** A wrong "no" is better than switching a TV that somebody is watching. */
async function shouldShowScheduledArtwork({ connection, source, tv, log }: Run): Promise<boolean> {
  try {
    const artModeValue = normalizeArtModeStatusValue(await connection().getArtmodeStatus())
    const shouldShow = artModeValue === 'on'
    log('artmode-status-checked', { source, tv, artModeValue, shouldShow })
    return shouldShow
  } catch (error) {
    log('artmode-status-check-failed', { source, tv, error: messageOf(error) })
    return false
  }
}

interface Piece {
  contentId: string
  categoryId: string | null
  version?: string | null
  title: string
}

/** Where the TV isn't in Art Mode, it takes the piece for the next time that it is. Answers whether it shows it. */
async function select(
  host: Host,
  run: Run,
  { contentId, categoryId, version, title }: Piece,
): Promise<boolean> {
  const isShown = await shouldShowScheduledArtwork(run)
  if (isShown) await host.piecesOnTv.show(run.connection(), { contentId, categoryId, version, title })
  else await run.connection().selectImage(contentId, categoryId, false, version)
  return isShown
}

async function uploadScheduledArtworkToTv(host: Host, run: Run, artwork: ArtworkSnapshot) {
  const { tv, source, log } = run
  const title = getScheduledArtworkLabel(artwork)
  const file = await prepareScheduledArtworkUpload(host, artwork, tv)
  try {
    const result = await host.uploads.uploadImagePathToTv(file, tv, artwork as Artwork)
    const { content_id: contentId, category_id: categoryId = null } = result
    if (!contentId) throw new Error(`Failed to upload ${title} to the TV`)
    const displayed = await select(host, run, { contentId, categoryId, title })
    const event = displayed ? 'scheduled-artwork-displayed' : 'scheduled-artwork-staged'
    log(event, { source, tv, artworkTitle: title, contentId, categoryId })
    return { ...result, artworkTitle: title, displayed }
  } finally {
    await host.files.deleteTemp(file)
  }
}

async function pickFromPool(
  { rotation }: Host,
  { schedule, source, tv, log }: Run,
  { imagePool, randomSource = 'collections', repeatBehavior = 'allow-repeat' }: RandomArtworkStep['params'],
): Promise<ArtworkSnapshot> {
  const details = (item: ArtworkSnapshot) => ({
    source,
    tv,
    artworkTitle: getScheduledArtworkLabel(item),
    randomSource,
    repeatBehavior,
  })
  if (repeatBehavior !== 'fair-rotation') {
    const item = pickRandomScheduledArtwork(imagePool)
    log('random-artwork-selected', details(item))
    return item
  }
  const pool = Array.isArray(imagePool) ? imagePool.filter(isObject) : []
  if (pool.length === 0) throw new Error('This random artwork schedule does not have any saved images.')
  const pick = await rotation.pickFairRotationCandidate(
    schedule,
    pool as ArtworkSnapshot[],
    getArtworkStableId,
  )
  if (!pick.item) throw new Error('This random artwork schedule has an invalid image pool.')
  log('random-artwork-selected', { ...details(pick.item), ...rotationDetails(pick) })
  return pick.item
}

/** Another one of the pieces that the TV holds. */
async function showOwnArt(host: Host, run: Run, { repeatBehavior }: RandomArtworkStep['params']) {
  const { schedule, connection, log, tv } = run
  const [list, current] = await Promise.all([
    connection().getArtList(),
    connection()
      .getCurrentArt()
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
    const next = () => host.rotation.pickFairRotationCandidate(schedule, art, ({ content_id }) => content_id)
    let pick = await next()
    if (pick.item?.content_id === shownId && art.length > 1) pick = await next()
    if (!pick.item) throw new Error(noTvArt)
    item = pick.item
    const fair = { repeatBehavior, artworkCount: art.length, ...rotationDetails(pick) }
    log(event, { ...details, ...pieceDetails(item), ...fair })
  } else {
    item = pickRandomScheduledArtwork(others)
    log(event, { ...details, ...pieceDetails(item), artworkCount: others.length })
  }

  const { artworkTitle: title, contentId, categoryId } = pieceDetails(item)
  if (!contentId) throw new Error('The selected TV artwork is missing a content id.')
  const displayed = await select(host, run, { contentId, categoryId, version: item.image_date, title })
  return {
    success: true,
    content_id: contentId,
    category_id: categoryId,
    artworkTitle: title,
    selectedExisting: true,
    displayed,
  }
}

const pieceDetails = (item: TvArtItem) => ({
  artworkTitle: getScheduledArtworkLabel(item),
  contentId: item.content_id,
  categoryId: item.category_id ?? null,
})

const rotationDetails = ({ cursor, cycleLength }: FairPick<unknown>) => ({
  rotationCursor: cursor,
  rotationCycleLength: cycleLength,
})

/** The same sync as from the window; what it tells on its way reaches the window all the same. */
async function syncCollection(
  { library, handlers, ledger }: Host,
  { tv }: Run,
  params: SyncCollectionStep['params'],
) {
  const tvKey = ledger.getTvKey(tv)
  const { collectionId, clearExisting, clearScope, orientationMode = 'landscape' } = params
  if (!collectionId) throw new Error('Choose a collection for this schedule')
  const remoteImages = Array.isArray(params.remoteImages) ? params.remoteImages : []
  const state = await library.getCollectionState(collectionId)
  if (state.type !== 'local' && remoteImages.length === 0 && !state.localArtifacts.length) {
    throw new Error('This collection needs saved images before it can be scheduled')
  }
  const request = {
    collectionId,
    tvKey,
    clearExisting: Boolean(clearExisting),
    clearScope,
    orientationMode,
    remoteImages,
  }
  const context = { page: null, fromAssistant: false }
  const status = (await handlers.call('collections.applyCollectionToConnectedTv', context, [
    request,
  ])) as TvSyncStatus
  if (status.state === 'completed') return status
  // One that was stopped or lost its TV isn't done either: a one-time automation would count as completed.
  const reason = status.state === 'failed' ? 'Some images failed to sync to the TV.' : 'The sync was stopped.'
  throw new Error(status.lastError || reason)
}

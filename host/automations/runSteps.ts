import { readTarget, SCENE_ACTION, SEQUENCE_ACTION, stepsOf } from '../../shared/automationActions'
import type {
  ArtworkSnapshot,
  ArtworkSpread,
  AutomationStep,
  Schedule,
} from '../../shared/bridge/automations'
import type { Orientation } from '../../shared/bridge/pictures'
import type { Wall, WallPanel } from '../../shared/bridge/settings'
import { isObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import type { SimpleTvConnection } from '../tv/link/simpleTvConnection'
import { uniqueTvArt } from '../tv/art/tvArtSelection'
import { pickRandomScheduledArtwork } from './scheduledArtwork'
import { tvCommandOf } from './tvCommands'

export const SINGLE_TV_ACTIONS: readonly string[] = [
  'set-slideshow-status',
  'set-brightness',
  'set-color-temperature',
  'display-specific-artwork',
  'display-random-artwork',
  'sync-collection',
] satisfies AutomationStep['type'][]

const noTv = 'Add a TV before running this automation'

/** One of the TVs that a step runs on. Those of a wall know their place on it. */
export type Panel = Pick<WallPanel, 'tvKey' | 'orientation'> & Partial<WallPanel>

export interface StepResult {
  tvKey: string | null
  success: boolean
  error?: string
  offline?: boolean
  skipped?: boolean
  reason?: 'not-in-art-mode' | 'wall-in-use'
  result?: unknown
}

export interface StepRunResult {
  success: true
  results: StepResult[]
  total: number
  failed: number
  skipped: number
}

export interface StepDependencies {
  getWalls(): Wall[]
  getSavedTvs(): { tvKey: string; orientation: Orientation | null }[]
  getConnection(tvKey: string): SimpleTvConnection | null
  /** Whether the TV shows art now. */
  inArtMode(connection: SimpleTvConnection): Promise<boolean>
  runOnOneTv(schedule: Schedule): Promise<unknown>
  showScene(sceneId: string): Promise<StepResult[]>
  sendArtwork(
    artwork: ArtworkSnapshot,
    panels: readonly Panel[],
    mode: 'split' | 'same',
  ): Promise<StepResult[]>
}

/** Whether an automation takes more than one step on one TV. */
export const needsStepRunner = (schedule: Schedule): boolean =>
  schedule.action?.type === SEQUENCE_ACTION ||
  stepsOf(schedule.action).some(({ type }) => type === SCENE_ACTION) ||
  ['wall', 'all'].includes(readTarget(schedule).kind)

/** One step after another, on one TV, a wall or all TVs. Ends where a step has failed on every TV. */
export async function runSteps(schedule: Schedule, dependencies: StepDependencies): Promise<StepRunResult> {
  const steps = stepsOf(schedule.action)
  const isKnown = ({ type }: AutomationStep) => type === SCENE_ACTION || SINGLE_TV_ACTIONS.includes(type)
  if (steps.length === 0 || !steps.every(isKnown)) throw new Error('Unsupported automation action')

  const { panels, wall } = panelsOf(schedule, dependencies)
  let results: StepResult[] = []
  for (const step of steps) {
    results = await runStep(step)
    if (results.length > 0 && !results.some(({ success }) => success)) {
      throw new Error(results[0]!.error || 'This automation failed on every TV')
    }
  }
  const count = (isCounted: (result: StepResult) => unknown) => results.filter(isCounted).length
  return {
    success: true,
    results,
    total: results.length,
    failed: count(({ success }) => !success),
    skipped: count(({ skipped }) => skipped),
  }

  async function runStep(step: AutomationStep): Promise<StepResult[]> {
    if (step.type === 'show-scene') {
      if (!step.params.sceneId) throw new Error('Choose a scene for this automation')
      return dependencies.showScene(step.params.sceneId)
    }
    // A wall may have lost its last TV.
    if (panels?.length === 0) throw new Error(noTv)
    if (panels) return runStepOnTvs(step, panels, wall, dependencies)
    const result = await dependencies.runOnOneTv({ ...schedule, action: step })
    return [{ tvKey: schedule.targetDeviceKey, success: true, result }]
  }
}

/** Null for a single TV. */
function panelsOf(
  schedule: Schedule,
  { getWalls, getSavedTvs }: StepDependencies,
): { panels: readonly Panel[] | null; wall: Wall | null } {
  const target = readTarget(schedule)
  if (target.kind === 'wall') {
    const wall = getWalls().find(({ id }) => id === target.wallId)
    if (!wall) throw new Error('The wall assigned to this automation is no longer available')
    return { panels: wall.panels, wall }
  }
  if (target.kind !== 'all') return { panels: null, wall: null }
  const panels = getSavedTvs().map(({ tvKey, orientation }) => ({
    tvKey: tvKey as Panel['tvKey'],
    orientation: orientation ?? 'landscape',
  }))
  if (panels.length === 0) throw new Error(noTv)
  return { panels, wall: null }
}

export async function runStepOnTvs(
  step: AutomationStep,
  panels: readonly Panel[],
  wall: Wall | null,
  dependencies: StepDependencies,
): Promise<StepResult[]> {
  if (step.type === 'sync-collection') {
    throw new Error("Syncing a collection to several TVs at once isn't available on the Mac yet.")
  }
  const changesPicture = step.type === 'display-specific-artwork' || step.type === 'display-random-artwork'
  const { ready, skipped } = changesPicture
    ? await splitByArtMode(panels, dependencies)
    : { ready: panels, skipped: [] }
  if (ready.length === 0) return skipped

  const pick = artworkPickOf(step)
  if (pick) return sendArtworks(pick, { ready, skipped, panels, wall }, dependencies)
  const results = ready.map(async ({ tvKey }): Promise<StepResult> => {
    const connection = dependencies.getConnection(tvKey)
    if (!connection) return { tvKey, success: false, offline: true, error: 'Not connected' }
    return attempt(tvKey, () => runCommandOnConnection(step, connection))
  })
  return [...(await Promise.all(results)), ...skipped]
}

interface ArtworkPick {
  pick(): ArtworkSnapshot
  /** Null leaves it to the kind of target. */
  spread: ArtworkSpread | null
  usual(wall: Wall | null): ArtworkSpread
}

/** Null for a step that sends no picture. */
function artworkPickOf(step: AutomationStep): ArtworkPick | null {
  if (step.type === 'display-specific-artwork') {
    const { artwork, spread = null } = step.params
    if (!artwork) throw new Error('This action is missing artwork.')
    return { pick: () => artwork, spread, usual: (wall) => (wall ? 'split' : 'same') }
  }
  if (step.type !== 'display-random-artwork' || step.params.randomSource === 'tv-tracking') return null
  const { imagePool, spread = null } = step.params
  if (!Array.isArray(imagePool) || !imagePool.some(isObject)) {
    throw new Error('This action has no artwork to choose from.')
  }
  return { pick: () => pickRandomScheduledArtwork(imagePool), spread, usual: () => 'different' }
}

async function sendArtworks(
  { pick, spread, usual }: ArtworkPick,
  on: { ready: readonly Panel[]; skipped: StepResult[]; panels: readonly Panel[]; wall: Wall | null },
  { sendArtwork }: StepDependencies,
): Promise<StepResult[]> {
  const { ready, skipped, panels, wall } = on
  const chosen = spread || usual(wall)
  if (chosen === 'different') {
    // A TV whose picture can't be had holds up no other.
    const sends = ready.map((panel) =>
      sendArtwork(pick(), [panel], 'same').catch((error: unknown): StepResult[] => [
        { tvKey: panel.tvKey, success: false, error: messageOf(error) },
      ]),
    )
    return [...(await Promise.all(sends)).flat(), ...skipped]
  }
  const isSplit = chosen === 'split' && wall !== null
  // A picture across the wall would have a hole in it.
  if (isSplit && skipped.length > 0) {
    return panels.map(({ tvKey }) => ({ tvKey, success: true, skipped: true, reason: 'wall-in-use' }))
  }
  return [...(await sendArtwork(pick(), ready, isSplit ? 'split' : 'same')), ...skipped]
}

/** A TV that somebody is watching is left alone. One that can't be asked tells so when the step reaches it. */
async function splitByArtMode(
  panels: readonly Panel[],
  { getConnection, inArtMode }: StepDependencies,
): Promise<{ ready: Panel[]; skipped: StepResult[] }> {
  const isReady = await Promise.all(
    panels.map(async ({ tvKey }) => {
      const connection = getConnection(tvKey)
      return !connection || inArtMode(connection)
    }),
  )
  return {
    ready: panels.filter((_, index) => isReady[index]),
    skipped: panels
      .filter((_, index) => !isReady[index])
      .map(({ tvKey }) => ({ tvKey, success: true, skipped: true, reason: 'not-in-art-mode' })),
  }
}

async function runCommandOnConnection(
  step: AutomationStep,
  connection: SimpleTvConnection,
): Promise<unknown> {
  const command = tvCommandOf(step)
  if (command) return command(connection)
  if (step.type !== 'display-random-artwork') throw new Error('Unsupported automation action')
  const art = uniqueTvArt(await connection.getArtList({ forceRefresh: true, throwOnError: true }))
  if (art.length === 0) throw new Error('There is no artwork available on the TV.')
  const { content_id, category_id, image_date } = pickRandomScheduledArtwork(art)
  return connection.selectImage(content_id, category_id, true, image_date)
}

async function attempt(tvKey: string, work: () => Promise<unknown>): Promise<StepResult> {
  try {
    await work()
    return { tvKey, success: true }
  } catch (error) {
    return { tvKey, success: false, error: messageOf(error) }
  }
}

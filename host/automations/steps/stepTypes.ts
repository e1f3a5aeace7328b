import { systemWords } from '../../../shared/systemWords'
import type { AutomationStep, AutomationAction } from '../../../shared/bridge/automations'
import { hasFileOrAddress } from '../../../shared/automations/automationPictures'
import type { JsonObject } from '../../../shared/jsonObject'
import { showSceneForAutomation } from '../../scenes/showScene'
import { pickArtworkForOneTv, pickArtworkForSeveralTvs, sendPickOrAnother } from './pickStepArtwork'
import { createSettingRunner, type SceneRunner, type SettingChanger, type TargetRunner } from './runOnTvs'
import { sendArtworkAndShowIfInArtMode, showRandomPieceIfInArtMode } from './showArtOnOneTv'
import { sendAndShowOnTvsInArtMode, showRandomPieceOnTvsInArtMode } from './showArtOnSeveralTvs'
import { runSyncCollectionStep } from './syncCollectionStep'

/**
 * All that the host knows about one type of step. To add a type, declare its parameters in
 * `shared/bridge/automations.ts`, and write an entry in `stepTypes` here and in `ui/automations/stepTypes.ts`.
 */
type StepType<Params> = StepBasics<Params> & (SettingChanger<Params> | ArtStep<Params>)

/** A step that sends or shows pictures. Planned runs switch TVs on only for such steps. */
interface ArtStep<Params> {
  showArt: TargetRunner<Params> | SceneRunner
  /**
   * Returns the name of the parameter in which the step stores the pictures of collections, or null if it stores none.
   * When the step runs, the collections' current pictures replace the stored ones, if they can be loaded.
   */
  picturesIn(params: Params): 'artwork' | 'imagePool' | 'remoteImages' | null
}

interface StepBasics<Params> {
  /** Throws an error when a step with these parameters must not be stored. */
  validate(params: JsonObject): void
  /** The character before the automation's name in the tray's menu. */
  trayMark: string
  /** Returns the text about the step in the tray's menu. */
  trayText(params: Params): string
}

type StepTypes = {
  readonly [Type in AutomationStep['type']]: StepType<Extract<AutomationStep, { type: Type }>['params']>
}

const stepTypes: StepTypes = {
  'set-slideshow-status': {
    validate: ({ mode }) =>
      check(
        ['shuffled', 'sequential', 'off'].includes(String(mode)),
        'Slideshow automations must use shuffled, sequential, or off',
      ),
    trayMark: '▤',
    trayText: ({ mode }) =>
      mode === 'off' ? 'Turn slideshow off' : `Set slideshow to ${mode || 'shuffled'}`,
    changeSetting: (settings, { mode = 'shuffled', duration = '60', categoryId }) =>
      mode === 'off'
        ? settings.setSlideshowStatus('0', 'off')
        : settings.setSlideshowStatus(duration, mode, categoryId || undefined),
  },

  'set-brightness': {
    validate: ({ value }) =>
      check(isBetween(value, 0, 10), 'Brightness automations must use a value between 0 and 10'),
    trayMark: '☼',
    trayText: ({ value }) => `Set brightness to ${value}`,
    changeSetting: (settings, { value }) => settings.setBrightness(value),
  },

  'set-color-temperature': {
    validate: ({ value }) =>
      check(isBetween(value, -5, 5), 'Color tone automations must use a value between -5 and 5'),
    trayMark: '◐',
    trayText({ value }) {
      const tone = Number(value) || 0
      return `Set color tone to ${tone > 0 ? '+' : ''}${tone}`
    },
    changeSetting: (settings, { value }) => settings.setColorTemperature(value),
  },

  'display-specific-artwork': {
    validate({ collectionId, artwork }) {
      check(collectionId, 'Specific artwork automations must target a collection')
      check(hasFileOrAddress(artwork), 'Specific artwork automations must include a valid artwork snapshot')
    },
    trayMark: '▣',
    trayText({ artwork, collectionName }) {
      const what = artwork?.title || (collectionName ? 'artwork' : 'specific artwork')
      return `Show ${what}${collectionName ? ` from ${collectionName}` : ''}`
    },
    showArt: {
      onOneTv: (run, { artwork }) => sendArtworkAndShowIfInArtMode(run, artwork),
      onSeveralTvs: (run, { artwork, spread }) =>
        sendAndShowOnTvsInArtMode(run, spread || (run.wall ? 'split' : 'same'), async (tvs) => {
          check(artwork, 'This action is missing artwork.')
          return tvs.map(() => artwork)
        }),
    },
    picturesIn: () => 'artwork',
  },

  'display-random-artwork': {
    validate({ repeatBehavior, randomSource, collectionIds, imagePool }) {
      check(
        repeatBehavior === undefined || ['allow-repeat', 'fair-rotation'].includes(String(repeatBehavior)),
        'Random artwork automations must use allow-repeat or fair-rotation',
      )
      if (randomSource === 'tv-tracking') return
      check(
        Array.isArray(collectionIds) && collectionIds.length > 0,
        'Random artwork automations must target at least one collection',
      )
      check(
        Array.isArray(imagePool) && imagePool.length > 0,
        'Random artwork automations must include at least one artwork',
      )
      check(
        imagePool.every(hasFileOrAddress),
        'Random artwork automations must include valid artwork snapshots',
      )
    },
    trayMark: '✦',
    trayText({ randomSource, tvName, collectionNames = [], repeatBehavior }) {
      const names = collectionNames.filter(Boolean)
      const from = names.length > 1 ? `${names.length} collections` : names[0]
      const source =
        randomSource === 'tv-tracking' ? ` already on ${tvName || 'TV'}` : from ? ` from ${from}` : ''
      return `Show random artwork${source}${repeatBehavior === 'fair-rotation' ? ' (fair rotation)' : ''}`
    },
    showArt: {
      async onOneTv(run, params) {
        if (params.randomSource === 'tv-tracking') return showRandomPieceIfInArtMode(run, params)
        const pick = () => pickArtworkForOneTv(run, params)
        return sendPickOrAnother(await pick(), pick, (artwork) => sendArtworkAndShowIfInArtMode(run, artwork))
      },
      onSeveralTvs: (run, params) =>
        params.randomSource === 'tv-tracking'
          ? showRandomPieceOnTvsInArtMode(run, params)
          : sendAndShowOnTvsInArtMode(run, params.spread || 'different', (tvs) =>
              pickArtworkForSeveralTvs(run, params, tvs),
            ),
    },
    picturesIn: ({ randomSource }) => (randomSource === 'tv-tracking' ? null : 'imagePool'),
  },

  'sync-collection': {
    validate({ collectionId, remoteImages }) {
      check(collectionId, 'Collection sync automations must target a collection')
      check(
        remoteImages == null || Array.isArray(remoteImages),
        'Collection sync automations must store collection images as a list',
      )
    },
    trayMark: '↻',
    trayText: ({ collectionName }) => `Sync ${collectionName || 'collection'}`,
    showArt: {
      onOneTv: runSyncCollectionStep,
      onSeveralTvs() {
        throw new Error(
          `Syncing a collection to several TVs at once isn't available on the ${systemWords.computer} yet.`,
        )
      },
    },
    picturesIn: () => 'remoteImages',
  },

  'show-scene': {
    validate: ({ sceneId }) => check(sceneId, 'Scene automations must include a scene'),
    trayMark: '•',
    trayText: ({ sceneName }) => `Show ${sceneName || 'a scene'}`,
    showArt: {
      async onTvsOfScene(host, { sceneId }, wakeReason) {
        check(sceneId, 'Choose a scene for this automation')
        return showSceneForAutomation(host, sceneId, wakeReason)
      },
    },
    picturesIn: () => null,
  },
}

/**
 * Returns the entry for a step's type. Null for an action with several steps, and for a type that only newer versions
 * know.
 */
export function findStepTypeDefinition(
  step: { type?: unknown } | null | undefined,
): StepType<AutomationAction['params']> | null {
  const type = String(step?.type)
  return Object.hasOwn(stepTypes, type) ? stepTypes[type as AutomationStep['type']] : null
}

/** Returns the object whose functions run a step. Null in the same cases as `findStepTypeDefinition`. */
export function findStepRunner(
  step: Parameters<typeof findStepTypeDefinition>[0],
): TargetRunner<AutomationAction['params']> | SceneRunner | null {
  const type = findStepTypeDefinition(step)
  return type && ('showArt' in type ? type.showArt : createSettingRunner(type))
}

function check(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Error(message)
}

/** Also accepts numbers that are stored as text. */
function isBetween(value: unknown, least: number, most: number): boolean {
  const number = value === undefined ? NaN : Number(value)
  return number >= least && number <= most
}

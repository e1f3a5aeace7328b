import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Artwork } from '../../shared/artwork'
import type { ArtworkSpread, AutomationStep, AutomationAction } from '../../shared/bridge/automations'
import type { Orientation } from '../../shared/bridge/pictures'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import type { CollectionsById } from '../collections/userCollection'
import type { WindowTv } from '../window/savedTvs'
import { brightness, colorTone } from './steps/brightnessAndColorTone'
import { randomArtwork } from './steps/randomArtwork'
import { scene } from './steps/scene'
import { slideshow } from './steps/slideshow'
import { specificArtwork } from './steps/specificArtwork'
import { syncCollection } from './steps/syncCollection'

/**
 * All that the window knows about one type of step. To add a type, declare its parameters in
 * `shared/bridge/automations.ts`, and write an entry in `stepTypes` here and in `host/automations/steps/stepTypes.ts`.
 * `Params` are the parameters that are stored; `Settings` are what the wizard's user has chosen.
 */
export interface StepType<Params, Settings> {
  icon: LucideIcon
  /** The button that chooses the type in the wizard. */
  card: { title: string; tooltip: string; needsSeveralTvs?: boolean }
  /** The coloured label that lists show for an automation with only this step. */
  pill: { color: string; label: string }

  /**
   * Returns the settings of a stored step. For a new step, `params` is empty, and the result has the default settings.
   */
  read(params: Stored<Params>): Settings
  /** The component in which the user changes the settings. */
  Form(props: StepFormProps<Settings>): ReactNode
  /**
   * Returns all parameters to store, including those that are switched off: the host keeps the old value of a
   * parameter that is missing.
   */
  build(settings: Settings, context: StepContext): Params

  /** What a stored step does, like "Brightness 7". */
  describe(params: Params, collections: CollectionNames): string
  /**
   * What the step will do, as a part of the sentence with which the wizard sums up the automation: "set brightness to
   * 7".
   */
  review(settings: Settings, context: StepContext): string

  /** Says what the user still has to choose before the wizard can go to its next page. Null if nothing is missing. */
  missing?(settings: Settings): string | null
  /** Says why the step can't be saved although everything is chosen, for example because a collection is gone. */
  unavailable?(settings: Settings, context: StepContext): string | null
  /** True if none of the pictures in the chosen collections can be sent. */
  isEmpty?(settings: Settings, context: StepContext): boolean
  /** True if the step can't run on a wall or on all TVs. */
  needsSingleTv?: boolean
  /** Returns the picture that a stored step shows, if it is always the same one. */
  picture?(params: Params, collections: CollectionsById): Artwork | null
  /** The ways in which the step's pictures can be distributed over several TVs. The first one is the default. */
  spreads?(settings: Settings): ArtworkSpread[]
  /**
   * The ids of the collections whose pictures are stored in the step. Each run uses the collections' current pictures
   * instead, if they can be loaded.
   */
  collectionsWithStoredPictures?(params: Params): string[]
}

/** Parameters of a stored step. Any version of Orvella may have written them, so their values must be checked. */
export type Stored<Params> = { readonly [Name in keyof Params]?: unknown }

export type CollectionNames = ReadonlyMap<string, { name: string }>

export interface StepContext {
  collections: CollectionsById
  /**
   * True if the user's collections couldn't be loaded. A step then keeps collections that aren't in `collections`,
   * instead of treating them as deleted.
   */
  isIncomplete?: boolean
  /** All saved scenes. Null while they are loading. */
  scenes?: readonly Scene[] | null
  primaryTvName?: string | null
  orientationMode?: Orientation
}

export interface StepFormProps<Settings> {
  settings: Settings
  change(changes: Partial<Settings>): void
  collections: CollectionsById
  /** The name of the TV on which the automation runs. Until the user has chosen a TV, the primary TV's name. */
  tvName: string | null
  tvs: readonly WindowTv[]
  /** All saved scenes. Null while they are loading. */
  scenes: readonly Scene[] | null
}

type StepTypes = {
  readonly [Type in AutomationStep['type']]: StepType<
    Extract<AutomationStep, { type: Type }>['params'],
    unknown
  >
}

/** The wizard shows its cards in this order. */
export const stepTypes: StepTypes = {
  'display-specific-artwork': specificArtwork,
  'sync-collection': syncCollection,
  'display-random-artwork': randomArtwork,
  'set-slideshow-status': slideshow,
  'set-brightness': brightness,
  'set-color-temperature': colorTone,
  'show-scene': scene,
}

/**
 * Returns the entry of `stepTypes` for a step. Null for an action with several steps, and for a type that only newer
 * versions of Orvella know.
 */
export function findStepTypeEntry(
  step: { type?: unknown } | null | undefined,
): StepType<AutomationAction['params'], unknown> | null {
  const type = String(step?.type)
  return Object.hasOwn(stepTypes, type) ? stepTypes[type as AutomationStep['type']] : null
}

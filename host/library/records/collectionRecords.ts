import type {
  CollectionState,
  CollectionSummary,
  ConversionRequest,
  LocalArtifact,
} from '../../../shared/bridge/library'
import type { DeepReadonly } from '../../storage/atomicStorageService'
import { isObject, withFieldsAsStrings } from '../../../shared/jsonObject'

/**
 * How many removed pictures a collection remembers, so that no other computer adds them again. Cloud folders share a
 * removal within minutes, so the latest ones are enough.
 */
const MOST_REMOVED = 500

const DEFAULT_COLLECTION_NAME = 'Collection'
const DEFAULT_COLLECTION_EMOJI = '🖼️'
const DEFAULT_COLLECTION_COLOR = '#4E637D'

/**
 * A stored collection before it is checked. Older versions or other computers may have written it, so any field can be
 * wrong.
 */
export type LooseState = DeepReadonly<Partial<Record<keyof CollectionState, unknown>>> | null

export const createDefaultCollectionState = (collectionId: string): CollectionState => ({
  collectionId,
  name: null,
  emoji: null,
  description: '',
  color: null,
  userId: null,
  type: 'remote',
  conversionStatus: 'idle',
  shareDisabled: false,
  isSystemCollection: false,
  isProtected: false,
  isLocalOnly: false,
  localArtifacts: [],
  pendingRemoteImages: [],
  pendingLocalInputs: [],
  lastError: null,
  lastConvertedAt: null,
  createdAt: null,
  updatedAt: null,
})

export function normalizeCollectionState(stored: LooseState, collectionId: string): CollectionState {
  const known = withFieldsAsStrings({ ...stored } as Partial<CollectionState>, [
    'name',
    'emoji',
    'description',
    'color',
  ])
  const state = { ...createDefaultCollectionState(collectionId), ...known }
  return {
    ...state,
    collectionId,
    localArtifacts: listOf(state.localArtifacts).filter(({ localPath }) => typeof localPath === 'string'),
    pendingRemoteImages: listOf(state.pendingRemoteImages),
    pendingLocalInputs: listOf(state.pendingLocalInputs),
  }
}

const listOf = <T>(value: T[]): T[] => (Array.isArray(value) ? value.filter(isObject) : [])

/** The content of a collection's `manifest.json`. `now` is used for dates that are missing. */
export const toManifest = (state: CollectionState, now: string) => ({
  version: 1,
  collectionId: state.collectionId,
  name: state.name || null,
  emoji: state.emoji || null,
  description: state.description || '',
  color: state.color || null,
  userId: state.userId || null,
  type: state.type || 'local',
  shareDisabled: Boolean(state.shareDisabled),
  isSystemCollection: Boolean(state.isSystemCollection),
  isProtected: Boolean(state.isProtected),
  isLocalOnly: Boolean(state.isLocalOnly),
  conversionStatus: state.conversionStatus || 'idle',
  lastError: state.lastError || null,
  lastConvertedAt: state.lastConvertedAt || null,
  createdAt: state.createdAt || now,
  updatedAt: state.updatedAt || now,
  localArtifacts: state.localArtifacts,
  removedAssetIds: state.removedAssetIds,
})

/**
 * Reads a collection from its manifest, and replaces missing fields by defaults. Throws if the manifest isn't an
 * object. `collectionId` is the name of the collection's folder. The id in the manifest isn't used, because users copy
 * and rename folders.
 */
export function fromManifestOrThrow(manifest: unknown, collectionId: string): CollectionState {
  if (!isObject(manifest)) throw new Error('The manifest is no record')
  const { version: _version, ...stored } = manifest
  return normalizeCollectionState(
    { ...stored, type: stored.type || 'local', shareDisabled: stored.shareDisabled ?? true },
    collectionId,
  )
}

/**
 * Combines a collection's manifest with this computer's stored state. The manifest may be newer, so its fields replace
 * the stored ones. Only the pictures that a conversion still has to make come from the stored state, because manifests
 * don't contain them.
 */
export const mergePreferringManifest = (
  stored: CollectionState,
  manifest: CollectionState,
): CollectionState => ({
  ...stored,
  ...manifest,
  removedAssetIds: joinLatestRemovedIds(stored, manifest),
  pendingRemoteImages: stored.pendingRemoteImages,
  pendingLocalInputs: stored.pendingLocalInputs,
})

/** Joins the ids of removed pictures from several versions of a collection. Undefined if there are none. */
export function joinLatestRemovedIds(...versions: (LooseState | undefined)[]): string[] | undefined {
  const ids = versions.flatMap((version) =>
    Array.isArray(version?.removedAssetIds) ? (version.removedAssetIds as string[]) : [],
  )
  return ids.length > 0 ? [...new Set(ids)].slice(-MOST_REMOVED) : undefined
}

/** Returns the same list if it contains none of the removed pictures. */
export function withoutRemoved(
  artifacts: LocalArtifact[],
  removed: readonly string[] | undefined,
): LocalArtifact[] {
  if (!removed || !artifacts.some(({ assetId }) => removed.includes(assetId))) return artifacts
  return artifacts.filter(({ assetId }) => !removed.includes(assetId))
}

/** Whether a collection needs a folder on this computer. False for an account's collection without files here. */
export const needsCollectionFolder = (state: CollectionState): boolean =>
  state.type === 'local' || state.isSystemCollection || state.isLocalOnly || state.localArtifacts.length > 0

/** The collection as the window lists it: with all its pictures, and with defaults for missing fields. */
export const buildCollectionSummary = (state: CollectionState, now: number): CollectionSummary => ({
  id: state.collectionId,
  name: state.name || DEFAULT_COLLECTION_NAME,
  emoji: state.emoji || DEFAULT_COLLECTION_EMOJI,
  description: state.description || '',
  color: state.color || DEFAULT_COLLECTION_COLOR,
  localArtifacts: state.localArtifacts,
  type: state.type || 'local',
  conversionStatus: state.conversionStatus || 'idle',
  shareDisabled: Boolean(state.shareDisabled),
  createdAt: Date.parse(state.createdAt ?? '') || now,
  updatedAt: Date.parse(state.updatedAt ?? '') || now,
  isSystemCollection: Boolean(state.isSystemCollection),
  isProtected: Boolean(state.isProtected),
  isLocalOnly: Boolean(state.isLocalOnly),
  userId: state.userId || null,
})

const byName = new Intl.Collator(undefined, { sensitivity: 'base' })

/** Sorts the Downloads collection before all others, and the others by name. */
export const compareBySystemThenName = (one: CollectionSummary, other: CollectionSummary): number =>
  Number(other.isSystemCollection) - Number(one.isSystemCollection) || byName.compare(one.name, other.name)

/** Returns the fields that the Downloads collection must have, or null if it already has them all. */
export function patchToCompleteDownloadsCollection(
  state: CollectionState,
  now: string,
): Partial<CollectionState> | null {
  const complete: Partial<CollectionState> = {
    name: state.name || 'Downloads',
    emoji: state.emoji || '⬇️',
    description: state.description || 'Saved downloads and processed images from this device.',
    color: state.color || DEFAULT_COLLECTION_COLOR,
    type: 'local',
    conversionStatus: state.conversionStatus || 'idle',
    shareDisabled: true,
    isSystemCollection: true,
    isProtected: true,
    isLocalOnly: true,
    createdAt: state.createdAt || now,
  }
  const isComplete = Object.entries(complete).every(
    ([field, value]) => state[field as keyof CollectionState] === value,
  )
  return isComplete ? null : complete
}

const META_FIELDS = [
  'name',
  'emoji',
  'description',
  'color',
  'userId',
  'isSystemCollection',
  'isProtected',
  'isLocalOnly',
] as const

/**
 * Returns the metadata that the window has sent, without undefined fields, because these would overwrite stored values.
 */
export const definedMetadataFields = (meta: ConversionRequest['collectionMeta']): Partial<CollectionState> =>
  Object.fromEntries(
    META_FIELDS.filter((field) => meta?.[field] !== undefined).map((field) => [field, meta?.[field]]),
  )

function removedFrom(before: readonly LocalArtifact[], after: readonly LocalArtifact[]): string[] {
  const kept = new Set(after.map(({ assetId }) => assetId))
  return before.map(({ assetId }) => assetId).filter((assetId) => !kept.has(assetId))
}

/**
 * Returns the fields to change when a collection gets a new list of files. If the list is empty, the status and the
 * error of the last conversion (see `Additions`) are also reset.
 */
export const patchForNewArtifactList = (
  state: CollectionState,
  localArtifacts: LocalArtifact[],
): Partial<CollectionState> => ({
  localArtifacts,
  removedAssetIds: joinLatestRemovedIds(state, {
    removedAssetIds: removedFrom(state.localArtifacts, localArtifacts),
  }),
  ...(localArtifacts.length === 0 && {
    conversionStatus: 'idle',
    lastError: null,
    ...(state.isLocalOnly && { type: 'local', shareDisabled: true }),
  }),
})

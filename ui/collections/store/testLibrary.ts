import type { Artwork } from '../../../shared/artwork'
import type { FakeAnswers } from '../../../shared/bridge/fake'
import type {
  CollectionState,
  CollectionSummary,
  ConversionRequest,
  CreationAttempts,
  LocalArtifact,
} from '../../../shared/bridge/library'

type Collections = { -readonly [Member in keyof Answers]: Answers[Member] }
type Answers = NonNullable<FakeAnswers['collections']>

/**
 * A fake of the host's library. Like the real library, it returns copies of its collections. It keeps them only in
 * memory.
 */
export function createTestLibrary() {
  const collections = new Map<string, CollectionState>()
  let lastFile = 0

  const find = (id: string) => collections.get(id) ?? newState(id)
  const keep = (state: CollectionState) => {
    collections.set(state.collectionId, state)
    return structuredClone(state)
  }
  const file = (collectionId: string, sourceKind: 'remote' | 'local', image: Artwork) =>
    ({
      assetId: `asset ${++lastFile}`,
      collectionId,
      sourceKind,
      sourceItemId: image.id ? String(image.id) : null,
      sourceImageId: image.original?.id ?? null,
      variantKey: image.variantKey ?? null,
      recipe: image.recipe ?? null,
      localPath: image.localPath ?? `/library/${lastFile}.jpg`,
      fileHash: image.fileHash ?? `hash ${lastFile}`,
      photoHash: image.photoHash ?? null,
      createdAt: new Date(lastFile * 1000).toISOString(),
      order: lastFile,
      source: image.source ?? sourceKind,
      originalRemoteEntry: image.originalRemoteEntry
        ? { ...image.originalRemoteEntry, ...image.original }
        : null,
    }) as LocalArtifact

  const attempts: CreationAttempts = {}
  const answers: Collections = {
    getCreationAttempts: () => structuredClone(attempts),
    keepCreationAttempt(id, attempt) {
      if (attempt) attempts[id] = attempt
      else delete attempts[id]
    },
    getSummaries: () =>
      [...collections.values()].filter(isListed).map((state) => structuredClone(summaryOf(state))),
    getDesktopStates: (ids) => Object.fromEntries(ids.map((id) => [id, structuredClone(find(id))])),
    updateMetadata: ({ collectionId, metadata }) =>
      keep({ ...find(collectionId), ...metadata, description: metadata.description ?? '' }),
    convertToLocal: ({ collectionId, collectionMeta }) =>
      keep({ ...find(collectionId), ...(collectionMeta as object), type: 'local' }),
    resumeConversion: ({ collectionId }) => keep({ ...find(collectionId), type: 'local' }),
    appendToLocal({ collectionId, localInputs = [], remoteImages = [], collectionMeta }) {
      const state = find(collectionId)
      const added = [
        ...remoteImages.map((image) => file(collectionId, 'remote', image)),
        ...localInputs.map((image) => file(collectionId, 'local', image)),
      ]
      return keep({
        ...state,
        ...(collectionMeta as object),
        localArtifacts: [...state.localArtifacts, ...added],
      })
    },
    removeLocalArtifact(collectionId, ...assetIds) {
      const state = find(collectionId)
      const localArtifacts = state.localArtifacts.filter(({ assetId }) => !assetIds.includes(assetId))
      return keep({ ...state, localArtifacts })
    },
    reconcileServerArtifacts({ collectionId, syncedArtifacts = [], removedAssetIds = [] }) {
      const state = find(collectionId)
      const localArtifacts = state.localArtifacts
        .filter(({ assetId }) => !removedAssetIds.includes(assetId))
        .map((artifact) => {
          const { assetId: _, ...link } =
            syncedArtifacts.find((one) => one.assetId === artifact.assetId) ??
            syncedArtifacts.find((one) => one.variantKey && one.variantKey === artifact.variantKey) ??
            {}
          return 'rowId' in link
            ? { ...artifact, serverSync: { ...link, state: 'synced' as const } }
            : artifact
        })
      return keep({ ...state, localArtifacts })
    },
    promoteLocalOnly({ sourceCollectionId, targetCollectionId, userId }) {
      const state = find(sourceCollectionId)
      collections.delete(sourceCollectionId)
      return summaryOf(keep({ ...state, collectionId: targetCollectionId, userId, isLocalOnly: false }))
    },
    deleteDesktopState(id, options) {
      const hasOwnPhotos = find(id).localArtifacts.some(({ sourceKind }) => sourceKind !== 'remote')
      return !(options?.unlessItHasOwnPhotos && hasOwnPhotos) && collections.delete(id)
    },
  }
  return {
    collections,
    answers: answers as FakeAnswers['collections'],
    filesOf: (id: string) => find(id).localArtifacts,
    append: (request: ConversionRequest) => void answers.appendToLocal!(request),
    refuse(member: keyof Collections) {
      answers[member] = () => {
        throw new Error('The disk is full')
      }
    },
  }
}

const isListed = ({ type, isLocalOnly, localArtifacts }: CollectionState) =>
  type === 'local' || isLocalOnly || localArtifacts.length > 0

const newState = (collectionId: string): CollectionState => ({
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

const summaryOf = ({ collectionId, ...state }: CollectionState): CollectionSummary => ({
  ...state,
  id: collectionId,
  name: state.name ?? 'Collection',
  emoji: state.emoji ?? '🖼️',
  color: state.color ?? '#4E637D',
  createdAt: 0,
  updatedAt: 0,
})

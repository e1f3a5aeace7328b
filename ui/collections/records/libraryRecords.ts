import type { Artwork } from '../../../shared/artwork'
import { hasOnlineOriginal } from '../../../shared/artwork/artworkReaders'
import { originalFromRecord } from '../../../shared/artwork/artworkRecords'
import type { CollectionSummary, LocalArtifact } from '../../../shared/bridge/library'
import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import type { UserCollection } from '../userCollection'

export const defaultCollection = { name: 'Collection', emoji: '🖼️', color: '#4E637D' }

/**
 * The name that the library gives to a file, such as "1798742716667-….jpg". Earlier versions have stored it as the
 * title of catalogue pictures without a title.
 */
const generatedName = /^\d{13}-[\da-f-]{36}\.\w+$/

/** Converts a library file into an artwork that grids can show. */
export function localArtifactToDisplayImage(artifact: Partial<LocalArtifact>): Artwork {
  const original = originalFromRecord(artifact)
  // Earlier versions have also stored `originalRemoteEntry` for copies of the user's own photos, which have no original
  // online.
  const entry = hasOnlineOriginal({ original }) ? artifact.originalRemoteEntry : null
  const file = artifact.localUrl || localFileUrl(artifact.localPath)
  return {
    id: `local-asset:${artifact.assetId}`,
    original,
    assetId: artifact.assetId,
    localPath: artifact.localPath,
    sourceKind: artifact.sourceKind,
    variantKey: artifact.variantKey ?? null,
    recipe: artifact.recipe ?? null,
    processingMode: artifact.processingMode ?? null,
    pictureArea: artifact.pictureArea ?? null,
    fileHash: artifact.fileHash ?? null,
    photoHash: artifact.photoHash ?? null,
    serverSync: artifact.serverSync ?? null,
    createdAt: artifact.createdAt ?? null,
    originalRemoteEntry: entry ?? null,
    metadata: entry?.metadata ?? null,
    title: (entry && generatedName.test(artifact.title ?? '') ? entry.username : artifact.title) ?? null,
    source: artifact.source ?? null,
    trackAsDistinctVariant: Boolean(artifact.trackAsDistinctVariant),
    // `getCollectionDisplayImages` sets the real value later. The field exists from the start, because replacing a
    // field is much faster than adding one.
    isDesktopOnly: null,
    order: Number.isFinite(artifact.order) ? artifact.order : null,
    sourceItemId: artifact.sourceItemId || artifact.sourceImageId || null,
    urls: {
      thumb: artifact.localUrl || localFileUrl(artifact.thumbnailPath) || file,
      regular: file,
      full: file,
    },
  }
}

/**
 * Makes the window's record of a collection without its pictures, even if the library's summary lists its files. A
 * collection without `isLocalOnly` counts as one that exists only on this computer.
 */
export function collectionFromDesktopSummary(
  summary: Partial<CollectionSummary> & Pick<CollectionSummary, 'id'>,
): UserCollection {
  return {
    id: summary.id,
    name: summary.name || defaultCollection.name,
    emoji: summary.emoji || defaultCollection.emoji,
    color: summary.color || defaultCollection.color,
    description: summary.description || '',
    remoteImages: [],
    localArtifacts: [],
    type: summary.type || 'local',
    conversionStatus: summary.conversionStatus || 'idle',
    shareDisabled: Boolean(summary.shareDisabled),
    isSystemCollection: Boolean(summary.isSystemCollection),
    isProtected: Boolean(summary.isProtected),
    isLocalOnly: summary.isLocalOnly ?? true,
    userId: summary.userId || null,
    createdAt: summary.createdAt ?? Date.now(),
    updatedAt: summary.updatedAt ?? Date.now(),
  }
}

/** Whether a collection exists only on this computer, such as a guest's collection or Downloads. */
export function isLocalOnlyCollection(
  collection: Partial<Pick<UserCollection, 'isLocalOnly' | 'type' | 'userId'>> | null | undefined,
): boolean {
  return Boolean(
    collection && (collection.isLocalOnly || (collection.type === 'local' && !collection.userId)),
  )
}

import type { Artwork, RemoteEntry } from '../../../shared/artwork'
import { hasOnlineOriginal, titleOrUsernameToStore } from '../../../shared/artwork/artworkReaders'
import { localFileUrl } from '../../../shared/pictureUrls/localFileUrl'
import { fileNameOf } from '../importing/stagedFiles'

/**
 * Makes the record with which a saved picture is added to a collection. For a catalogue picture, the record contains
 * the catalogue entry, so that grids and other devices recognise the picture.
 */
export function makeSavedImageRecord(savedPath: string, item: Artwork): Artwork {
  const { original, localPath, metadata = null } = item
  // An imported photo's recipe describes how to frame the user's own file, but the record only names the library's file,
  // which is framed already. Catalogue pictures keep their recipe, because it belongs to their original on the web.
  const isImported = localPath && !item.assetId && original === null
  const { variantKey = null, recipe = null, trackAsDistinctVariant = false } = isImported ? {} : item
  const url = localFileUrl(savedPath)
  // A catalogue picture without a recipe was only cropped to fill the screen. Its `processingMode` is null, so that
  // collections store the catalogue's record instead of this one: the user's other devices can't show a file of this
  // computer.
  const isOnlyFitted = !localPath && !recipe && hasOnlineOriginal(item)
  return {
    id: savedPath,
    original,
    localPath: savedPath,
    processingMode: isOnlyFitted ? null : (item.processingMode ?? 'crop'),
    pictureArea: item.pictureArea ?? null,
    variantKey,
    recipe,
    trackAsDistinctVariant,
    title: titleOrUsernameToStore(item) || fileNameOf(savedPath),
    metadata,
    source: 'local',
    originalRemoteEntry: hasOnlineOriginal(item) ? (item.originalRemoteEntry ?? remoteEntryOf(item)) : null,
    urls: { thumb: url, regular: url, full: url },
  }
}

function remoteEntryOf(item: Artwork): RemoteEntry {
  const avatar = item.user?.profile_image
  return {
    title: item.title || item.metadata?.title || null,
    metadata: item.metadata ?? null,
    urls: item.urls ?? null,
    username: item.username || item.user?.name || null,
    profile_image: item.profile_image || avatar?.medium || avatar?.small || null,
    quality: item.quality ?? null,
  }
}

import type { Artwork } from '../../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../../shared/artwork/artworkReaders'
import { findWholePicture } from '../../../../shared/artwork/wholePicture'
import type { Orientation } from '../../../../shared/bridge/pictures'
import { isCollageRecipe } from '../../../../shared/collageLayouts'
import { savedPictureAreaInPixels } from '../../../../shared/frameMatting'
import { hostBridge } from '../../../bridge'
import { withoutEditableRecipe } from '../../../send/framing/pictureRecipes'
import type { StagedArt } from '../wallArt'

/** How long the tray waits for a picture's version for TVs of the other orientation, in milliseconds. */
const otherVersionLimitMs = 10_000

/**
 * Copies an artwork into a temporary file from which it can be sent. The caller must delete this file with
 * `deleteStagedFiles`. Returns null if the artwork can't be loaded or read. With `collageOrientation`, the photos of a
 * collage are arranged for this orientation.
 */
export async function createStagedArt(
  artwork: Artwork,
  collageOrientation?: Orientation,
): Promise<StagedArt | null> {
  let path: string | null = null
  try {
    path = await copyToTempFile(artwork)
    if (path && collageOrientation && isCollageRecipe(artwork.recipe)) {
      path = await hostBridge.image.fitToTv(path, artwork, collageOrientation)
    }
    const size = path && (await hostBridge.image.getDimensions(path))
    if (path && size && size.width > 0 && size.height > 0) {
      const staged: StagedArt = {
        id: crypto.randomUUID(),
        path,
        ...size,
        name:
          artwork.title || artwork.username || altTextOf(artwork) || artwork.description || 'Selected art',
        source: withoutEditableRecipe(artwork),
      }
      const { pictureArea, localPath } = artwork
      if (!localPath || !pictureArea) return staged
      const { width, height } = savedPictureAreaInPixels(artwork, size)
      return { ...staged, withoutMat: { ...staged, width, height, part: pictureArea } }
    }
  } catch (error) {
    console.warn('[Walls] An artwork could not be loaded:', error)
  }
  if (path) deleteStagedFiles([{ path }])
  return null
}

/**
 * Adds the version for TVs of the other orientation to a picture. If loading it takes too long, for example without an
 * internet connection, these TVs get a crop of the library's file.
 */
export async function withVersionForOtherOrientation(
  staged: StagedArt,
  artwork: Artwork,
): Promise<StagedArt> {
  const version = isCollageRecipe(artwork.recipe) ? artwork : findWholePicture(artwork)
  if (!version) return staged
  const other = staged.height > staged.width ? 'landscape' : 'portrait'
  const made = await createStagedArtInTime(version, other)
  return made ? { ...staged, forOtherOrientation: { ...made, id: staged.id, name: staged.name } } : staged
}

/** Like `createStagedArt`, but returns null after a time limit. If the file is ready later, it is deleted. */
async function createStagedArtInTime(
  ...given: Parameters<typeof createStagedArt>
): Promise<StagedArt | null> {
  const creation = createStagedArt(...given)
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<null>((resolve) => (timer = setTimeout(resolve, otherVersionLimitMs, null)))
  const staged = await Promise.race([creation, limit])
  clearTimeout(timer)
  if (!staged) void creation.then((late) => late && deleteStagedFiles([late]))
  return staged
}

export function deleteStagedFiles(pieces: readonly Pick<StagedArt, 'path' | 'forOtherOrientation'>[]): void {
  for (const path of pieces.flatMap(({ path, forOtherOrientation: other }) =>
    other ? [path, other.path] : path,
  )) {
    hostBridge.file
      .deleteTemp(path)
      .catch((error: unknown) => console.warn('[Walls] A copy stays in the temporary folder:', error))
  }
}

async function copyToTempFile(artwork: Artwork): Promise<string | null> {
  const { localPath, recipe, urls } = artwork
  if (localPath) return hostBridge.file.copyToTemp(localPath)
  // A collage from another computer has only the address of a thumbnail, so it is rendered from its recipe.
  if (isCollageRecipe(recipe)) return hostBridge.image.renderCollageRecipe(recipe)
  const address = urlLargeEnoughForTv(artwork) || urls?.regular
  return address ? hostBridge.image.downloadOriginal(address, null) : null
}

const altTextOf = (artwork: Artwork) => (artwork as { alt_description?: string | null }).alt_description

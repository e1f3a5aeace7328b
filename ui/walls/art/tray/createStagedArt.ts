import type { Artwork } from '../../../../shared/artwork'
import { urlLargeEnoughForTv } from '../../../../shared/artwork/artworkReaders'
import { isCollageRecipe } from '../../../../shared/collageLayouts'
import { savedPictureAreaInPixels } from '../../../../shared/frameMatting'
import { hostBridge } from '../../../bridge'
import { withoutEditableRecipe } from '../../../send/framing/pictureRecipes'
import { findUncroppedOriginal } from '../../../send/framing/uncroppedOriginal'
import type { StagedArt } from '../wallArt'

/** How long the tray waits for a whole picture to download, in milliseconds. */
const wholePictureLimitMs = 10_000

/**
 * Copies an artwork into a temporary file from which it can be sent. The caller must delete this file with
 * `deleteStagedFiles`. Returns null if the artwork can't be loaded or read.
 */
export async function createStagedArt(artwork: Artwork): Promise<StagedArt | null> {
  let path: string | null = null
  try {
    path = await copyOf(artwork)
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
 * Adds the whole picture to a picture that may span the wall, or hang on a TV of the other orientation. The library has
 * only a crop of a catalogue picture, made for one TV. If loading the whole picture takes too long, for example without
 * an internet connection, the wall gets the library's crop. A crop that the user has chosen also stays as it is.
 */
export async function withUncroppedOriginal(staged: StagedArt, artwork: Artwork): Promise<StagedArt> {
  const original = findUncroppedOriginal(artwork)
  const uncropped = original && (await createStagedArtInTime(original, wholePictureLimitMs))
  return uncropped ? { ...staged, uncropped: { ...uncropped, id: staged.id, name: staged.name } } : staged
}

/** Like `createStagedArt`, but returns null after `limitMs`. If the file is ready later, it is deleted. */
async function createStagedArtInTime(artwork: Artwork, limitMs: number): Promise<StagedArt | null> {
  const creation = createStagedArt(artwork)
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<null>((resolve) => (timer = setTimeout(resolve, limitMs, null)))
  const staged = await Promise.race([creation, limit])
  clearTimeout(timer)
  if (!staged) void creation.then((late) => late && deleteStagedFiles([late]))
  return staged
}

export function deleteStagedFiles(pieces: readonly Pick<StagedArt, 'path' | 'uncropped'>[]): void {
  for (const path of pieces.flatMap(({ path, uncropped }) => (uncropped ? [path, uncropped.path] : path))) {
    hostBridge.file
      .deleteTemp(path)
      .catch((error: unknown) => console.warn('[Walls] A copy stays in the temporary folder:', error))
  }
}

async function copyOf(artwork: Artwork): Promise<string | null> {
  const { localPath, recipe, urls } = artwork
  if (localPath) return hostBridge.file.copyToTemp(localPath)
  // A collage from another computer has only the address of a thumbnail, so it is rendered from its recipe.
  if (isCollageRecipe(recipe)) return hostBridge.image.renderCollageRecipe(recipe)
  const address = urlLargeEnoughForTv(artwork) || urls?.regular
  return address ? hostBridge.image.downloadOriginal(address, null) : null
}

const altTextOf = (artwork: Artwork) => (artwork as { alt_description?: string | null }).alt_description

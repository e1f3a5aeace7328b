import { resolve } from 'node:path'
import type { DesktopPaths } from '../../platform/desktop'
import type { Artwork } from '../../shared/artwork'
import type { Orientation } from '../../shared/bridge/pictures'
import type { SceneItemSource } from '../../shared/bridge/scenesAndWalls'
import type { TvRecord } from '../../shared/bridge/tv'
import { isCollageRecipe } from '../../shared/collageLayouts'
import {
  buildArtworkRecipe,
  buildArtworkVariantKey,
  getTargetDimensions,
  hasOnlyLargestCentredCrop,
  toOrientationMode,
  type ArtworkRecipe,
  type Rect,
  type Size,
} from '../../shared/frameMatting'
import type { TvKey } from '../../shared/tvKeys'
import type { Host } from '../host'
import { canPanelShowFileAsIs } from '../images/canPanelShowFileAsIs'
import { isFramedArtworkOrCollageKey } from '../../shared/artwork/artworkKeys'
import { artworkFromRecord, type ArtworkRecord } from '../../shared/artwork/artworkRecords'
import type { SentArtRecord } from '../sending/sentArt/sentArtRecord'
import type { SentArtState } from '../sending/sentArt/sentArtState'
import type { UploadLedger } from '../sending/uploadLedger'
import { isPathInside } from '../storage/isPathInside'
import { pathExists } from '../storage/pathExists'
import { isSamePiece, type Piece } from '../../shared/samePiece'
import { systemWords } from '../../shared/systemWords'
import type { FindSource } from './cloudScene'

interface SentPictures {
  sentArt: Pick<SentArtRecord, 'readState'>
  uploadLedger: Pick<UploadLedger, 'findSource'>
  desktop: { paths: Pick<DesktopPaths, 'temp' | 'systemTemp'> }
}

/**
 * Returns a function that finds the source of a piece that this computer has sent to a TV. It returns null if the
 * source is unknown or a temporary file, and for collages, which have several sources.
 */
export async function createPieceSourceFinder(host: SentPictures): Promise<FindSource> {
  const sent = await host.sentArt.readState().catch(() => null)
  const { temp, systemTemp } = host.desktop.paths
  const tempFolders = [temp, systemTemp]
  return (piece) => {
    const { tvKey } = piece
    const artwork = sent && findArtworkSource(sent, tvKey, piece, tempFolders)
    const source = artwork ?? host.uploadLedger.findSource(tvKey, piece)
    return isPermanentSource(source, tempFolders) ? source : null
  }
}

function findArtworkSource(
  { contentIndex, artworks }: SentArtState,
  tvKey: TvKey,
  piece: Piece,
  tempFolders: readonly string[],
): SceneItemSource | null {
  if (!piece.contentId) return null
  const keys = contentIndex[tvKey]?.[piece.contentId] ?? []
  // Several records of sent artworks may lead to this piece. Records whose keys include the crop and mat are tried
  // first, because the others may contain the same picture with another crop or mat.
  for (const key of [...keys.filter(isFramedArtworkOrCollageKey), ...keys]) {
    const record = artworks[key]
    const presence = record?.tvs[tvKey]
    if (!record?.artwork || (presence && !isSamePiece(presence, piece))) continue
    if (isCollageRecipe(record.artwork.recipe)) return null
    const source = sourceOf(record.artwork, record.remoteUrl)
    if (isPermanentSource(source, tempFolders)) return source
  }
  return null
}

/**
 * Returns a function that finds the sources of pieces in scenes that another computer has saved. It returns null for
 * pieces that were cropped or got their mat on another computer, because this computer doesn't know their framing.
 */
export async function createSyncedSceneSourceFinder(host: SentPictures): Promise<FindSource> {
  const findSource = await createPieceSourceFinder(host)
  const sent = await host.sentArt.readState().catch(() => null)
  return (piece) => {
    const source = findSource(piece)
    const isFramed =
      sent?.contentIndex[piece.tvKey]?.[piece.contentId ?? '']?.some(isFramedArtworkOrCollageKey)
    return isFramed && !source?.recipe ? null : source
  }
}

function sourceOf(artwork: ArtworkRecord | null, remoteUrl?: string | null): SceneItemSource | null {
  if (!artwork) return null
  const { localPath, urls, title, recipe = null } = artworkFromRecord(artwork)
  const shared = { recipe, title: title || null, artwork }
  if (localPath) return { kind: 'local', localPath, ...shared }
  const url = urls?.raw || urls?.full || remoteUrl
  return url ? { kind: 'remote', url, ...shared } : null
}

/**
 * Describes one TV's part of a picture that is split across a wall. `part` is in pixels of the picture's file, and
 * `size` is the size of that file. The source has no `artwork`, because the TV doesn't get the whole artwork.
 */
export function createPartSource(
  artwork: Artwork | null,
  size: Size,
  part: Rect,
  orientationMode: Orientation,
): SceneItemSource | null {
  const source = sourceOf(artwork)
  // A collage without a file has only the address of a thumbnail, so it can't be sent again.
  if (!source || (source.kind === 'remote' && isCollageRecipe(source.recipe))) return null
  const cropSelection = {
    xPct: part.left / size.width,
    yPct: part.top / size.height,
    widthPct: part.width / size.width,
    heightPct: part.height / size.height,
  }
  return { ...source, recipe: buildArtworkRecipe({ orientationMode, cropSelection }), artwork: null }
}

/**
 * Whether a source can still be used later. Temporary files can't, because they get deleted. Addresses with
 * `local-file:` can't either, because the host can't load them.
 */
export function isPermanentSource(
  source: SceneItemSource | null | undefined,
  tempFolders: readonly string[],
): boolean {
  if (!source) return false
  return source.kind === 'local'
    ? !tempFolders.some((folder) => isPathInside(resolve(folder), resolve(source.localPath)))
    : !source.url?.startsWith('local-file:')
}

type Sources = Pick<Host, 'panelFiles' | 'tvFiles' | 'files' | 'images' | 'library' | 'settings'>

/** Makes the picture file for a TV in the temp folder. The caller must delete it. */
export async function makeTvFileFromSource(
  host: Sources,
  source: SceneItemSource,
  tv: Pick<TvRecord, 'orientation'> | null,
): Promise<string> {
  // A picture that the user hasn't framed was cropped automatically for an earlier TV. That crop is ignored, and the
  // picture is cropped again for this TV.
  const isFitted = Boolean(source.artwork?.defaultFraming)
  const orientation = toOrientationMode(
    tv?.orientation ?? source.recipe?.orientationMode ?? host.settings.usualOrientation(),
  )
  const recipe = isFitted && !isCollageRecipe(source.recipe) ? null : source.recipe
  if (source.kind !== 'local') {
    if (!source.url && !isCollageRecipe(recipe)) throw new Error("Where this piece came from isn't known.")
    return host.tvFiles.make({ urls: { full: source.url }, recipe }, { orientation, isCentred: isFitted })
  }
  const localPath = await host.library.currentPathOrGivenPath(source.localPath)
  return host.files.withScopedAccess(localPath, async () => {
    if (!(await pathExists(localPath))) {
      await host.library.requireLibraryIfFileIsInIt(localPath)
      throw new Error(`The original file is no longer on this ${systemWords.computer}.`)
    }
    const framing = isCollageRecipe(recipe) ? null : recipe
    // The crop and the mat fit only if the TV still has the orientation for which the picture was framed.
    if (framing?.orientationMode === orientation && !(await isFileMadeWithRecipe(host, localPath, framing))) {
      return host.panelFiles.makeForPanel({ localPath, recipe: framing })
    }
    return host.tvFiles.make({ localPath }, { orientation, isCentred: isFitted || Boolean(framing) })
  })
}

/** Whether a file already shows its picture as `recipe` says. If not, the crop and the mat still have to be applied. */
async function isFileMadeWithRecipe(
  { images, library }: Sources,
  localPath: string,
  recipe: ArtworkRecipe,
): Promise<boolean> {
  // The file fits the TV without a crop. Encoding it again would make a different file, so a TV that already has this
  // one from a sync would get the picture twice.
  const panel = getTargetDimensions(recipe.orientationMode)
  if (hasOnlyLargestCentredCrop(recipe) && (await canPanelShowFileAsIs(images, localPath, panel))) return true
  const made = (await library.findArtifact(localPath))?.recipe
  if (!made || isCollageRecipe(made)) return false
  return buildArtworkVariantKey(made) === buildArtworkVariantKey(recipe)
}

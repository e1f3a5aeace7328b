import { basename, dirname, resolve } from 'node:path'
import type { CollageRecipe } from '../../shared/bridge/pictures'
import type { SceneItemSource } from '../../shared/bridge/scenesAndWalls'
import type { TvRecord } from '../../shared/bridge/tv'
import { isCollageRecipe } from '../../shared/collageLayouts'
import {
  buildArtworkVariantKey,
  getTargetDimensions,
  toOrientationMode,
  type ArtworkRecipe,
  type OrientationMode,
} from '../../shared/frameMatting'
import type { HostTvKey } from '../../shared/tvKeys'
import type { Host } from '../host'
import { readHeader } from '../images/source'
import { isFramingKey } from '../sending/trackingKeys'
import type { ArtworkOnTvs, TrackingState } from '../sending/trackingRecord'
import { isPathInside } from '../storage/isPathInside'
import { pathExists } from '../storage/pathExists'
import { isSamePiece, type Piece } from '../tv/art/samePiece'

/**
 * Where a piece on a TV came from, as far as it was sent from here. A collage has no single picture to be made from
 * again, and neither has a part of a picture that went across a wall.
 */
export function resolveSceneSource(
  { contentIndex, artworks }: TrackingState,
  tvKey: HostTvKey | null,
  piece: Piece,
  tempFolders: readonly string[],
): SceneItemSource | null {
  if (!tvKey || !piece.contentId) return null
  const keys = contentIndex[tvKey]?.[piece.contentId] ?? []
  // The other keys may tell of another framing of the same picture.
  for (const key of [...keys.filter(isFramingKey), ...keys]) {
    const record = artworks[key]
    const presence = record?.tvs[tvKey]
    if (!record?.artwork || (presence && !isSamePiece(presence, piece))) continue
    if (isCollageRecipe(record.artwork.recipe)) return null
    const source = sourceOf(record)
    if (isLasting(source, tempFolders)) return source
  }
  return null
}

function sourceOf({ artwork, remoteUrl }: ArtworkOnTvs): SceneItemSource | null {
  if (!artwork) return null
  const { kind, localPath, urls, title } = artwork
  const shared = { recipe: artwork.recipe ?? null, title: title || null, artwork }
  if (kind === 'local' && localPath) return { kind: 'local', localPath, ...shared }
  const url = urls?.raw || urls?.full || artwork.full_url || artwork.url || remoteUrl
  return url ? { kind: 'remote', url, ...shared } : null
}

/** What lies in a temp folder is gone tomorrow, and no other program knows our own addresses. */
export function isLasting(
  source: SceneItemSource | null | undefined,
  tempFolders: readonly string[],
): boolean {
  if (!source) return false
  return source.kind === 'local'
    ? !tempFolders.some((folder) => isPathInside(resolve(folder), resolve(source.localPath)))
    : !source.url?.startsWith('local-file:')
}

type Sources = Pick<Host, 'panelFiles' | 'images' | 'files' | 'library' | 'pictures'>

/** Makes the file that a TV gets. It lies in the temp folder and is the caller's to delete. */
export async function prepareSceneSource(
  host: Sources,
  source: SceneItemSource,
  tv: Pick<TvRecord, 'orientation'> | null,
): Promise<string> {
  // What was only made to fit one TV is made anew to fit this one.
  const isFitted = Boolean(source.artwork?.defaultFraming)
  const recipe = isFitted || isCollageRecipe(source.recipe) ? null : source.recipe
  const hangs = tv?.orientation ?? source.recipe?.orientationMode
  const orientationMode = toOrientationMode(recipe?.orientationMode ?? hangs)
  if (source.kind !== 'local') {
    // The address of another computer's collage leads to a thumbnail.
    if (isCollageRecipe(source.recipe)) return makeCollage(host, source.recipe, toOrientationMode(hangs))
    if (!source.url) throw new Error("Where this piece came from isn't known.")
    return host.panelFiles.makeForPanel(
      { urls: { full: source.url }, recipe },
      { orientationMode, isCentred: isFitted },
    )
  }
  const localPath = await host.library.currentPathOf(source.localPath)
  return host.files.withScopedAccess(localPath, async () => {
    if (!(await pathExists(localPath))) throw new Error('The original file is no longer on this Mac.')
    if (recipe && !(await isFramed(host, localPath, recipe))) {
      return host.panelFiles.makeForPanel({ localPath, recipe }, { orientationMode })
    }
    // On a wall, a file that was framed for one TV may hang on another.
    const panel = toOrientationMode(hangs)
    if (await isReady(host, localPath, panel)) return host.files.copyToTemp(localPath)
    const isCentred = isFitted || Boolean(recipe)
    return host.panelFiles.makeForPanel({ localPath }, { orientationMode: panel, isCentred })
  })
}

async function makeCollage(
  { panelFiles, pictures }: Sources,
  recipe: CollageRecipe,
  panel: OrientationMode,
): Promise<string> {
  const file = await panelFiles.makeForPanel({ recipe })
  return toOrientationMode(recipe.orientationMode) === panel
    ? file
    : pictures.resizeImage(file, getTargetDimensions(panel))
}

/** A TV takes a JPEG or a PNG of its own size as it is, and the same bytes are known there. */
async function isReady(
  { images }: Sources,
  path: string,
  orientationMode: OrientationMode,
): Promise<boolean> {
  const { format, orientation = 1, width, height } = await readHeader(images, path)
  const panel = getTargetDimensions(orientationMode)
  const fits = width === panel.width && height === panel.height
  return fits && orientation === 1 && (format === 'jpeg' || format === 'png')
}

/** A file of the library was made by its recipe. Only a frame that was drawn around that file since is still to come. */
async function isFramed({ library }: Sources, localPath: string, recipe: ArtworkRecipe): Promise<boolean> {
  const collectionId = basename(dirname(dirname(localPath)))
  const artifacts = await library.getLocalArtifacts(collectionId).catch(() => [])
  const made = artifacts.find((artifact) => resolve(artifact.localPath) === resolve(localPath))?.recipe
  if (!made || isCollageRecipe(made)) return false
  return buildArtworkVariantKey(made) === buildArtworkVariantKey(recipe)
}

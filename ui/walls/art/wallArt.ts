import type { Artwork } from '../../../shared/artwork'
import { isFramedByUser } from '../../../shared/artwork/wholePicture'
import type { CropPct } from '../../../shared/bridge/pictures'
import type { WallPanel } from '../../../shared/bridge/settings'
import type { WallFraming } from '../../../shared/bridge/scenesAndWalls'
import type { TvKey } from '../../../shared/tvKeys'

/** A picture for the next send to the wall, with a copy in a temporary file. */
export interface StagedArt {
  id: string
  path: string
  width: number
  height: number
  name: string
  /** The artwork from which the file at `path` was made. */
  source: Artwork
  /** The part of the file that is shown. Missing if the whole file is shown. */
  part?: CropPct
  /** The same picture without the mat that its file contains. Missing if the file contains no mat. */
  withoutMat?: StagedArt
  /**
   * The version for TVs whose orientation isn't that of the file at `path`: the whole catalogue picture, or the collage
   * with its photos arranged anew. Missing if there is no other version, or if it couldn't be loaded.
   */
  forOtherOrientation?: StagedArt
}

/**
 * "one": the user chooses the TVs for each picture. "split": one picture across the wall. "same": the same picture on
 * each TV.
 */
export type Arrangement = 'one' | 'split' | 'same'

export type Framing = Required<WallFraming>

/** The art for the next send to a wall. Immutable: each change creates a new record. */
export interface WallArt {
  /** The pictures in the tray, in their order. */
  staged: readonly StagedArt[]
  /** Only counts while the tray has a single picture. */
  arrangement: Arrangement
  /** The ids of the selected pictures, in the order of the tray. */
  picked: readonly string[]
  /** A click with Shift selects all pictures from the one with this id to the clicked one. */
  anchor: string | null
  /**
   * The ids of the pictures that each TV will get. A TV will show the first of them. The TVs are in the order in which
   * they got art.
   */
  queues: ReadonlyMap<TvKey, readonly string[]>
  /** The TV that the user has selected, to move and zoom the art on it. */
  selected: TvKey | null
  /**
   * For each TV, the id of the picture in its queue that the user clicked last. While the TV is selected, the user
   * moves and zooms this picture.
   */
  active: ReadonlyMap<TvKey, string>
  /** The framings by `framingKey`. A picture without an entry is centred. */
  framings: ReadonlyMap<string, Framing>
}

export const centred: Framing = { zoom: 1, cx: 0.5, cy: 0.5 }

export const noArt: WallArt = {
  staged: [],
  // At first, a single picture spans the wall, so that the user can send it without choosing TVs.
  arrangement: 'split',
  picked: [],
  anchor: null,
  queues: new Map(),
  selected: null,
  active: new Map(),
  framings: new Map(),
}

/**
 * Returns the key under which `framings` stores how a picture is framed on a TV. `tvKey` is null for the framing that a
 * picture has if it spans the wall.
 */
export const framingKey = (tvKey: TvKey | null, id: string): string => `${tvKey ?? ''}|${id}`

export const isReframed = ({ zoom, cx, cy }: Framing): boolean => zoom !== 1 || cx !== 0.5 || cy !== 0.5

type TrayContents = Pick<WallArt, 'staged' | 'arrangement'>

/**
 * The tray's only picture, if all TVs get it: split across the wall, or the same picture on each TV. Otherwise null. A
 * picture that is split has no mat, because a mat would only be visible at the ends of the wall. It isn't cropped for a
 * single TV either, unless the user has chosen the crop.
 */
export function pictureForAllTvs({ staged, arrangement }: TrayContents): StagedArt | null {
  const [picture] = staged
  if (!picture || staged.length > 1 || arrangement === 'one') return null
  if (arrangement !== 'split') return picture
  return (!isFramedByUser(picture.source) && picture.forOtherOrientation) || picture.withoutMat || picture
}

/** Whether a picture's file and a TV have the same orientation. */
export const hasOrientationOf = (
  { width, height }: Pick<StagedArt, 'width' | 'height'>,
  { orientation }: Pick<WallPanel, 'orientation'>,
): boolean => height > width === (orientation === 'portrait')

/**
 * Returns the version of a picture that suits a TV. If the TV has the other orientation, this is the version that was
 * made for it, or else the one without a mat, because the TV would cut off parts of the mat.
 */
export const versionForTv = (picture: StagedArt, panel: Pick<WallPanel, 'orientation'>): StagedArt =>
  (!hasOrientationOf(picture, panel) && (picture.forOtherOrientation ?? picture.withoutMat)) || picture

/**
 * Whether the user chooses the art for each TV. False if the tray is empty, or if all TVs get the only picture in the
 * tray.
 */
export const isArtChosenPerTv = (art: TrayContents): boolean =>
  art.staged.length > 0 && !pictureForAllTvs(art)

export const findStagedArt = (
  { staged }: Pick<WallArt, 'staged'>,
  id: string | undefined,
): StagedArt | null => staged.find((piece) => piece.id === id) ?? null

/** The selected TV, if it has art of its own that the user can move. Otherwise null. */
export const tvBeingFramed = (art: WallArt): TvKey | null =>
  isArtChosenPerTv(art) && art.selected !== null && art.queues.has(art.selected) ? art.selected : null

/** The picture that is being framed on a TV. If there is none, the picture that the TV will show. */
export function pieceBeingFramedOrFirst(art: WallArt, tvKey: TvKey): StagedArt | null {
  const queue = art.queues.get(tvKey) ?? []
  const active = art.selected === tvKey ? art.active.get(tvKey) : undefined
  return findStagedArt(art, active && queue.includes(active) ? active : queue[0])
}

export const framingOf = (art: WallArt, tvKey: TvKey | null, id: string): Framing =>
  art.framings.get(framingKey(tvKey, id)) ?? centred

export function withPieceFraming(
  art: WallArt,
  tvKey: TvKey | null,
  id: string,
  framing: Framing | null,
): WallArt {
  const framings = new Map(art.framings)
  if (framing) framings.set(framingKey(tvKey, id), framing)
  else framings.delete(framingKey(tvKey, id))
  return { ...art, framings }
}

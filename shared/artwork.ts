import type { ArtworkRecipe, CollageRecipe, CropPct, Orientation } from './bridge/pictures'

/** The addresses of one picture by size. Sizes that the source doesn't offer are null or missing. */
export interface ArtworkUrls {
  thumb?: string | null
  small?: string | null
  regular?: string | null
  full?: string | null
  raw?: string | null
}

export interface ArtworkMetadata {
  title?: string | null
  username?: string | null
  artist_name?: string | null
  date_created?: string | null
  medium?: string | null
  dimensions?: string | null
  museum_location?: string | null
  department?: string | null
  art_movement?: string | null
  style?: string | null
  period?: string | null
  genre?: string | null
  classification?: string | null
  credit_line?: string | null
  accession_number?: string | null
  source_object_id?: string | number | null
  tags?: string | string[] | null
}

/** How the host made an artwork's local file. */
export type ProcessingMode = 'crop' | 'custom-mat' | 'collage' | 'resize'

/** What the account has stored for a library file. */
export interface ServerSync {
  state: 'synced'
  rowId: string | null
  imageId: string | null
  imageSource: string | null
  variantKey: string
  syncedAt: string
}

/**
 * Identifies a picture in all lists and on all computers. Museums number their works, so two pictures can have the same
 * id: never compare an id without its source.
 */
export interface Original {
  /**
   * The catalogue in lower case, such as "met". The table at `Artwork` has the other values. Null if it isn't known.
   */
  source: string | null
  id: string
}

/**
 * A picture, in the form that grids, sending, collections and the record of sent art share. These fields say what it is:
 *
 * | picture                               | `original`: source and id         | `localPath` | `assetId` |
 * | ------------------------------------- | --------------------------------- | ----------- | --------- |
 * | work of a catalogue                   | "met" and its number              |             |           |
 * | its crop or copy in the library       | the same                          | yes         | yes       |
 * | photo that was just picked            | null                              | yes         |           |
 * | photo in the library                  | "local" and the photo's path      | yes         | yes       |
 * | collage of catalogue works            | "collage" and its `variantKey`    | if rendered | if saved  |
 * | unsaved collage with photos           | null                              | if rendered |           |
 * | collage with photos in the library    | "local" and the collage's path    | yes         | yes       |
 *
 * Code that creates an artwork sets only the fields that it knows. Servers and stored files spell some fields
 * differently: `artworkFromRecord` converts their records.
 */
export interface Artwork {
  // Which picture this is.

  /** The id of this entry in its list, such as a collection's row. To see which picture it is, use `original`. */
  id?: string | number | null
  /** Which picture this is. For a crop or a copy, this is the picture from which it was made. */
  original: Original | null
  /** What the catalogue says about the original, if this picture was made from it. */
  originalRemoteEntry?: RemoteEntry | null
  /** True if the picture belongs to another user of this computer. The signed-in user's account isn't told about it. */
  isAnotherUsers?: boolean

  // What the user reads about it.

  title?: string | null
  description?: string | null
  /**
   * Where the picture comes from, such as "unsplash" or "collage". `sourceNameOf` makes a name for the user from it. To
   * find out which picture it is, use `original`.
   */
  source?: string | null
  metadata?: ArtworkMetadata | null
  /** The artist or photographer. `user` and `profile_link` say more about the photographers of Unsplash. */
  username?: string | null
  profile_image?: string | null
  user?: ArtworkAuthor | null
  profile_link?: string | null
  quality?: string | null
  width?: number | null
  height?: number | null
  /** Only for AI paintings. */
  orientation?: Orientation | null
  createdAt?: string | number | null

  // Where it can be loaded.

  /**
   * The picture's file on this computer: a photo of the user, a file of the library, or a temp file. Missing or null
   * for a picture that has to be downloaded or rendered.
   */
  localPath?: string | null
  urls?: ArtworkUrls | null
  /**
   * True if the page can load the picture only through the account server's image proxy. The server's search results
   * contain this field.
   */
  needsProxy?: boolean
  /** Unsplash requires a request to this address whenever a user downloads the photo. */
  links?: { download_location?: string | null } | null

  // How it is framed.

  /** Describes how the picture was framed, or how the collage was made, so that it can be made again. */
  recipe?: ArtworkRecipe | CollageRecipe | null
  /**
   * A key for the crop and the mat. Pictures with the same crop and mat have the same key. A collage's key also stands
   * for its photos.
   */
  variantKey?: string | null
  /**
   * If true, the record of sent art treats the picture as a separate artwork, not as the catalogue picture from which
   * it was made. Ignored if `defaultFraming` is true.
   */
  trackAsDistinctVariant?: boolean
  /**
   * True if Orvella has chosen the crop. False if the user has chosen it, or if the picture was made from a file of
   * this computer, which may already contain a mat. Missing if this isn't known, for example in collections.
   */
  defaultFraming?: boolean | null
  processingMode?: ProcessingMode | null
  /** The part of the file that shows the picture, if the file also contains a mat or a background. */
  pictureArea?: CropPct | null

  // Only for files of the library.

  assetId?: string | null
  fileHash?: string | null
  /**
   * The hash of the imported photo from which the file was made. If a photo has one file for landscape TVs and one for
   * upright TVs, both have the same `photoHash`. Missing for other pictures, and in records of earlier versions.
   */
  photoHash?: string | null
  /** "remote" if the library has downloaded or rendered the file, "local" if it was copied from this computer. */
  sourceKind?: 'remote' | 'local' | null
  /** The id of the entry from which the file was made, such as a row of the account's collection. */
  sourceItemId?: string | null
  serverSync?: ServerSync | null
  /**
   * True for a photo of the user that is only on this computer, and not on the account. Many records don't have this
   * field, so call `isDesktopOnlyImage` instead of reading it.
   */
  isDesktopOnly?: boolean | null
  order?: number | null

  // Only in the chart of popular pictures.

  download_count?: number | null
  is_new?: boolean
}

/** What a catalogue says about a picture. */
export interface RemoteEntry {
  title?: string | null
  metadata?: ArtworkMetadata | null
  urls?: ArtworkUrls | null
  username?: string | null
  profile_image?: string | null
  quality?: string | null
}

export interface ArtworkAuthor {
  name?: string | null
  username?: string | null
  profile_image?: { small?: string | null; medium?: string | null } | null
  links?: { html?: string | null } | null
}

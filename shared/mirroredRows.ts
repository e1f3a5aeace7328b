import type { Artwork } from './artwork'
import { areOtherCatalogues, trackedSourceOf } from './artworkReaders'

/** A file of the library, as the host stores it or as the window shows it. */
export type LibraryFile = Pick<
  Artwork,
  | 'remoteImageId'
  | 'image_id'
  | 'sourceKind'
  | 'sourceItemId'
  | 'sourceImageId'
  | 'serverSync'
  | 'fileHash'
  | 'variantKey'
>

type Value = string | number | null | undefined

const textOf = (value: Value) => (value == null ? '' : String(value))

/**
 * Finds the account's rows that correspond to files of the library. Host and window both use this class, so that a TV
 * gets the same pictures that a grid shows. The row's id alone isn't enough, because a picture that was removed and
 * added again has a new row.
 *
 * Large collections have thousands of files and rows, so the rows are indexed once instead of searched for each file.
 */
export class MirroredRows<Row extends Artwork> {
  private readonly byId = new Places()
  private readonly uploads = new Places()
  /** For each variant (a way of rendering), the rows by the catalogue's picture id. */
  private readonly variants = new Map<string, Places>()

  constructor(private readonly rows: readonly Row[]) {
    rows.forEach((row, place) => {
      const catalogueId = textOf(row.remoteImageId || row.image_id)
      const variantKey = textOf(row.variantKey || row.variant_key)
      const source = row.remoteImageSource || row.image_source || row.source
      this.byId.add(textOf(row.id), place)
      if (source === 'desktop-upload') this.uploads.add(catalogueId, place)
      let variant = this.variants.get(variantKey)
      if (!variant) this.variants.set(variantKey, (variant = new Places()))
      variant.add(catalogueId, place)
    })
  }

  /** All rows that correspond to a file, in their order. */
  of(file: LibraryFile): Row[] {
    return this.placesOf(file).map((place) => this.rows[place] as Row)
  }

  /**
   * The best row for a file, and its index: the row that the account has confirmed, otherwise the first that matches.
   */
  find(file: LibraryFile): { row: Row; place: number } | null {
    const place = this.byId.of(textOf(file.serverSync?.rowId))[0] ?? this.placesOf(file)[0]
    return place === undefined ? null : { row: this.rows[place] as Row, place }
  }

  private placesOf(file: LibraryFile): readonly number[] {
    const sourceItemId = textOf(file.sourceItemId)
    const places = join(this.byId.of(textOf(file.serverSync?.rowId)), this.byId.of(sourceItemId))
    const source = trackedSourceOf(file)
    const renders = this.rendersOf(file, sourceItemId).filter(
      (place) => !areOtherCatalogues(source, trackedSourceOf(this.rows[place]!)),
    )
    return join(join(places, this.uploads.of(textOf(file.fileHash))), renders)
  }

  /** Rows with the same catalogue picture that was rendered in the same way. */
  private rendersOf(file: LibraryFile, sourceItemId: string): readonly number[] {
    const variantKey = textOf(file.variantKey)
    const variant = this.variants.get(variantKey)
    if (!variant) return none
    const catalogueId = textOf(file.sourceImageId || file.remoteImageId || file.image_id)
    // A file whose catalogue picture isn't known matches all rows of its variant. The user's own photo matches no row
    // if it has no variant.
    if (variantKey && !catalogueId) return variant.all()
    if (file.sourceKind !== 'remote') return variantKey ? variant.of(catalogueId) : none
    return join(variant.of(catalogueId), variant.of(sourceItemId))
  }
}

const none: readonly number[] = []

function join(left: readonly number[], right: readonly number[]): readonly number[] {
  if (left.length === 0 || left === right) return right
  if (right.length === 0) return left
  return [...new Set([...left, ...right])].sort((one, other) => one - other)
}

/** Row indexes by key. An empty key never matches. */
class Places {
  private readonly places = new Map<string, number[]>()

  add(key: string, place: number): void {
    const known = this.places.get(key)
    if (known) known.push(place)
    else this.places.set(key, [place])
  }

  of(key: string): readonly number[] {
    return (key && this.places.get(key)) || none
  }

  all(): readonly number[] {
    return [...this.places.values()].flat().sort((one, other) => one - other)
  }
}

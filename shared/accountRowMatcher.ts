import type { Artwork } from './artwork'
import { areDifferentCatalogues, normalizedSourceOf } from './artworkReaders'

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
 * Finds the rows of an account's collection that stand for the same pictures as files of the library. Host and window
 * both use this class, so that a TV gets the same pictures that a grid shows. Ids of rows aren't enough to find them,
 * because a picture that was removed and added again has a new row.
 *
 * Large collections have thousands of files and rows, so the rows are indexed once instead of searched for each file.
 */
export class AccountRowMatcher<Row extends Artwork> {
  private readonly byId = new IndexesByKey()
  private readonly uploads = new IndexesByKey()
  /** For each variant (a way of rendering), the rows by the catalogue's picture id. */
  private readonly variants = new Map<string, IndexesByKey>()

  constructor(private readonly rows: readonly Row[]) {
    rows.forEach((row, index) => {
      const catalogueId = textOf(row.remoteImageId || row.image_id)
      const variantKey = textOf(row.variantKey || row.variant_key)
      const source = row.remoteImageSource || row.image_source || row.source
      this.byId.add(textOf(row.id), index)
      if (source === 'desktop-upload') this.uploads.add(catalogueId, index)
      let variant = this.variants.get(variantKey)
      if (!variant) this.variants.set(variantKey, (variant = new IndexesByKey()))
      variant.add(catalogueId, index)
    })
  }

  /** All rows that stand for the picture of a file, in their order. */
  findAll(file: LibraryFile): Row[] {
    return this.indexesOf(file).map((index) => this.rows[index] as Row)
  }

  /**
   * The best row for a file, and its index: the row that the account has confirmed, otherwise the first that matches.
   */
  findBest(file: LibraryFile): { row: Row; index: number } | null {
    const index = this.byId.of(textOf(file.serverSync?.rowId))[0] ?? this.indexesOf(file)[0]
    return index === undefined ? null : { row: this.rows[index] as Row, index }
  }

  private indexesOf(file: LibraryFile): readonly number[] {
    const sourceItemId = textOf(file.sourceItemId)
    const indexes = join(this.byId.of(textOf(file.serverSync?.rowId)), this.byId.of(sourceItemId))
    const source = normalizedSourceOf(file)
    const renders = this.rendersOf(file, sourceItemId).filter(
      (index) => !areDifferentCatalogues(source, normalizedSourceOf(this.rows[index]!)),
    )
    return join(join(indexes, this.uploads.of(textOf(file.fileHash))), renders)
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
class IndexesByKey {
  private readonly indexes = new Map<string, number[]>()

  add(key: string, index: number): void {
    const known = this.indexes.get(key)
    if (known) known.push(index)
    else this.indexes.set(key, [index])
  }

  of(key: string): readonly number[] {
    return (key && this.indexes.get(key)) || none
  }

  all(): readonly number[] {
    return [...this.indexes.values()].flat().sort((one, other) => one - other)
  }
}

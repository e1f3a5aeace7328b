import type { Artwork } from '../artwork'
import { areFromDifferentCatalogues } from './sameOriginal'

/** The fields by which a library file is compared with the entries of the account's collection. */
export type LibraryFile = Pick<
  Artwork,
  'original' | 'sourceKind' | 'sourceItemId' | 'serverSync' | 'fileHash' | 'variantKey'
>

const textOrEmpty = (value: string | number | null | undefined) => (value == null ? '' : String(value))

/**
 * Finds the entries ("rows") of an account's collection that show the same pictures as files of the library. Host and
 * window both use this class, so that a TV gets the same pictures that a grid shows. The ids of rows aren't enough to
 * find them, because a picture that was removed and added again has a new row. Large collections have thousands of
 * files and rows, so the rows are indexed once instead of searched for each file.
 */
export class AccountRowMatcher<Row extends Artwork> {
  private readonly byId = new IndexesByKey()
  private readonly uploads = new IndexesByKey()
  /**
   * The rows, grouped by variant key: a key for their crop and mat, or for a collage. Each group finds its rows by the
   * id of their catalogue picture.
   */
  private readonly variants = new Map<string, IndexesByKey>()

  constructor(private readonly rows: readonly Row[]) {
    rows.forEach(({ id, original, variantKey: framing }, index) => {
      const catalogueId = textOrEmpty(original?.id)
      const variantKey = textOrEmpty(framing)
      this.byId.add(textOrEmpty(id), index)
      if (original?.source === 'desktop-upload') this.uploads.add(catalogueId, index)
      let variant = this.variants.get(variantKey)
      if (!variant) this.variants.set(variantKey, (variant = new IndexesByKey()))
      variant.add(catalogueId, index)
    })
  }

  /** Returns all rows that show the file's picture with the same crop and mat, in the order of the collection. */
  findAll(file: LibraryFile): Row[] {
    return this.findMatchingIndexes(file).map((index) => this.rows[index] as Row)
  }

  /**
   * Returns the row that the account has confirmed for this file. If there is none, returns the first row that shows
   * the file's picture.
   */
  findConfirmedOrFirst(file: LibraryFile): { row: Row; index: number } | null {
    const index = this.byId.get(textOrEmpty(file.serverSync?.rowId))[0] ?? this.findMatchingIndexes(file)[0]
    return index === undefined ? null : { row: this.rows[index] as Row, index }
  }

  private findMatchingIndexes(file: LibraryFile): readonly number[] {
    const indexes = mergeIndexes(
      this.byId.get(textOrEmpty(file.serverSync?.rowId)),
      this.byId.get(textOrEmpty(file.sourceItemId)),
    )
    const sameFraming = this.findSameFraming(file).filter(
      (index) => !areFromDifferentCatalogues(file.original, this.rows[index]!.original),
    )
    return mergeIndexes(mergeIndexes(indexes, this.uploads.get(textOrEmpty(file.fileHash))), sameFraming)
  }

  /**
   * Returns the rows with the same catalogue picture and the same crop or mat. The user's own photos without a crop or
   * mat aren't found here, but by their file hash.
   */
  private findSameFraming(file: LibraryFile): readonly number[] {
    const variantKey = textOrEmpty(file.variantKey)
    const variant = this.variants.get(variantKey)
    if (!variant) return none
    const catalogueId = textOrEmpty(file.original?.id)
    // A collage has no id of a catalogue picture. Its variant key is enough to find its row, because the key is made
    // from the collage's photos.
    if (variantKey && !catalogueId) return variant.all()
    return variantKey || file.sourceKind === 'remote' ? variant.get(catalogueId) : none
  }
}

const none: readonly number[] = []

function mergeIndexes(left: readonly number[], right: readonly number[]): readonly number[] {
  if (left.length === 0 || left === right) return right
  if (right.length === 0) return left
  return [...new Set([...left, ...right])].sort((one, other) => one - other)
}

/** Finds the indexes of rows by a key, such as a picture's id. Rows with an empty key can't be found by it. */
class IndexesByKey {
  private readonly indexes = new Map<string, number[]>()

  add(key: string, index: number): void {
    const known = this.indexes.get(key)
    if (known) known.push(index)
    else this.indexes.set(key, [index])
  }

  get(key: string): readonly number[] {
    return (key && this.indexes.get(key)) || none
  }

  all(): readonly number[] {
    return [...this.indexes.values()].flat().sort((one, other) => one - other)
  }
}

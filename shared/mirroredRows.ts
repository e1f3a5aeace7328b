import type { Artwork } from './artwork'

/** A library file, as the host keeps it or as the window shows it. */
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
 * Which rows of the account the files of the library stand for. Host and window must agree on it: what a grid
 * shows is what a TV gets. A picture that was removed and added again has a new row, so the row's id isn't
 * enough.
 *
 * Large collections have thousands of both, so the rows are looked up instead of walked through for each file.
 */
export class MirroredRows<Row extends Artwork> {
  private readonly byId = new Places()
  private readonly uploads = new Places()
  /** By the catalogue's id, for each way in which its pictures were rendered. */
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

  /** All rows that a file stands for, in their order. */
  of(file: LibraryFile): Row[] {
    return this.placesOf(file).map((place) => this.rows[place] as Row)
  }

  /** The one row that a file stands for, and its place: the recorded one, else the first that fits. */
  find(file: LibraryFile): { row: Row; place: number } | null {
    const place = this.byId.of(textOf(file.serverSync?.rowId))[0] ?? this.placesOf(file)[0]
    return place === undefined ? null : { row: this.rows[place] as Row, place }
  }

  private placesOf(file: LibraryFile): readonly number[] {
    const sourceItemId = textOf(file.sourceItemId)
    const places = join(this.byId.of(textOf(file.serverSync?.rowId)), this.byId.of(sourceItemId))
    return join(join(places, this.uploads.of(textOf(file.fileHash))), this.rendersOf(file, sourceItemId))
  }

  /** Rows of the same catalogue picture, rendered in the same way. */
  private rendersOf(file: LibraryFile, sourceItemId: string): readonly number[] {
    const variantKey = textOf(file.variantKey)
    const variant = this.variants.get(variantKey)
    if (!variant) return none
    const catalogueId = textOf(file.sourceImageId || file.remoteImageId || file.image_id)
    // A photo of the user's own stands for no catalogue picture unless it is a render of it.
    if (variantKey && !catalogueId) return variant.all()
    if (file.sourceKind !== 'remote') return variantKey ? variant.of(catalogueId) : none
    return join(variant.of(catalogueId), variant.of(sourceItemId))
  }
}

export const artifactMirrorsRow = (file: LibraryFile, row: Artwork): boolean =>
  new MirroredRows([row]).of(file).length > 0

export const findMirroredServerRow = <Row extends Artwork>(
  file: LibraryFile,
  rows: readonly Row[],
): Row | null => new MirroredRows(rows).find(file)?.row ?? null

const none: readonly number[] = []

function join(left: readonly number[], right: readonly number[]): readonly number[] {
  if (left.length === 0 || left === right) return right
  if (right.length === 0) return left
  return [...new Set([...left, ...right])].sort((one, other) => one - other)
}

/** Positions in the list of rows. Nothing is ever found under an empty text. */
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

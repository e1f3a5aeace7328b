import type { Artwork } from './artwork'

/** A library file, as the host keeps it or as the window shows it. */
type LibraryFile = Pick<
  Artwork,
  'remoteImageId' | 'image_id' | 'sourceKind' | 'sourceItemId' | 'sourceImageId'
> &
  Pick<Artwork, 'serverSync' | 'fileHash' | 'variantKey'>

const textOf = (value: string | number | null | undefined) => (value == null ? '' : String(value))

/**
 * Whether a file of the library stands for a row of the account. Host and window must agree on it: what a grid
 * shows is what a TV gets. A picture that was removed and added again has a new row, so the row's id isn't
 * enough.
 */
export function artifactMirrorsRow(file: LibraryFile, row: Artwork): boolean {
  const rowId = textOf(row.id)
  if (rowId && (rowId === textOf(file.serverSync?.rowId) || rowId === textOf(file.sourceItemId))) return true

  const catalogueId = textOf(row.remoteImageId || row.image_id)
  const source = row.remoteImageSource || row.image_source || row.source
  if (source === 'desktop-upload' && file.fileHash && file.fileHash === catalogueId) return true

  const variantKey = textOf(file.variantKey)
  if (variantKey !== textOf(row.variantKey || row.variant_key)) return false

  const ownCatalogueId = textOf(file.sourceImageId || file.remoteImageId || file.image_id)
  if (file.sourceKind === 'remote' && catalogueId) {
    if (textOf(file.sourceItemId) === catalogueId || ownCatalogueId === catalogueId) return true
  }
  return Boolean(variantKey) && (!ownCatalogueId || ownCatalogueId === catalogueId)
}

/** The account's row that a library file stands for. */
export function findMirroredServerRow<Row extends Artwork>(
  file: LibraryFile,
  rows: readonly Row[],
): Row | null {
  const syncedId = textOf(file.serverSync?.rowId)
  return (
    (syncedId && rows.find((row) => textOf(row.id) === syncedId)) ||
    rows.find((row) => artifactMirrorsRow(file, row)) ||
    null
  )
}

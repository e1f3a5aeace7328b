/** The file extensions that Orvella can open. */
const importableImageExtensions = ['jpg', 'jpeg', 'png', 'webp', 'heic', 'heif', 'tiff', 'tif']

export function isImportableImage(fileName: string): boolean {
  return importableImageExtensions.includes(fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase())
}

/**
 * True if files are dragged. If the data also contains a link or text, as from a web page, at least one file must be a
 * picture.
 */
export function isImageFileDrag(data: Pick<DataTransfer, 'items' | 'types'> | null | undefined): boolean {
  if (!data) return false
  if (Array.from(data.items).some(({ kind, type }) => kind === 'file' && type.startsWith('image')))
    return true
  const { types } = data
  return types.includes('Files') && !types.includes('text/uri-list') && !types.includes('text/plain')
}

/** The file extensions that Orvella can open. */
const importableImageExtensions = ['jpg', 'jpeg', 'png', 'webp', 'heic', 'heif', 'tiff', 'tif']

export function isImportableImage(fileName: string): boolean {
  return importableImageExtensions.includes(fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase())
}

/**
 * Whether photos may be among the dragged data. True if a file has the type of a picture. Also true for files of other
 * types, unless the data contains a link or text, as when something is dragged from a web page.
 */
export function isImageFileDrag(data: Pick<DataTransfer, 'items' | 'types'> | null | undefined): boolean {
  if (!data) return false
  if (Array.from(data.items).some(({ kind, type }) => kind === 'file' && type.startsWith('image')))
    return true
  const { types } = data
  return types.includes('Files') && !types.includes('text/uri-list') && !types.includes('text/plain')
}

/** Kinds of picture files that Orvella opens. */
const importableImageExtensions = ['jpg', 'jpeg', 'png', 'webp', 'heic', 'heif', 'tiff', 'tif']

export function isImportableImage(fileName: string): boolean {
  return importableImageExtensions.includes(fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase())
}

/** Whether picture files are being dragged. A picture of a web page, or a link, comes with texts. */
export function isImageFileDrag(data: Pick<DataTransfer, 'items' | 'types'> | null | undefined): boolean {
  if (!data) return false
  if (Array.from(data.items).some(({ kind, type }) => kind === 'file' && type.startsWith('image')))
    return true
  const { types } = data
  return types.includes('Files') && !types.includes('text/uri-list') && !types.includes('text/plain')
}

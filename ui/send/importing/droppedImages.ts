/** The file extensions that Orvella can open. */
const importableImageExtensions = ['jpg', 'jpeg', 'png', 'webp', 'heic', 'heif', 'tiff', 'tif']

export function isImportableImage(fileName: string): boolean {
  return importableImageExtensions.includes(fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase())
}

/** True if picture files are dragged. False for pictures and links of web pages, whose data also contains text. */
export function isImageFileDrag(data: Pick<DataTransfer, 'items' | 'types'> | null | undefined): boolean {
  if (!data) return false
  if (Array.from(data.items).some(({ kind, type }) => kind === 'file' && type.startsWith('image')))
    return true
  const { types } = data
  return types.includes('Files') && !types.includes('text/uri-list') && !types.includes('text/plain')
}

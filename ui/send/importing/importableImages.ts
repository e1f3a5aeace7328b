import { importableImageExtensions } from '../../../shared/importableImages'

export function isImportableImage(fileName: string): boolean {
  return importableImageExtensions.includes(fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase())
}

/**
 * Whether the dragged data may contain photos. Browsers don't recognise the type of every photo, so files of any type
 * count. If the data also contains a link or text, as when something is dragged from a web page, only files with the
 * type of a picture count.
 */
export function isImageFileDrag(data: Pick<DataTransfer, 'items' | 'types'> | null | undefined): boolean {
  if (!data) return false
  if (Array.from(data.items).some(({ kind, type }) => kind === 'file' && type.startsWith('image')))
    return true
  const { types } = data
  return types.includes('Files') && !types.includes('text/uri-list') && !types.includes('text/plain')
}

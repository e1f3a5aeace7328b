import { createElement, createIconFromSvgPath } from './element'
import type { FolderEntry } from './messages'

// What the file dialog shows for a single file or folder.

const FOLDER = 'M3 6.5a1 1 0 0 1 1-1h5l2 2.5h9a1 1 0 0 1 1 1v9a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1z'
const FILE = 'M6 3.5h8l4 4v13H6zM14 3.5v4h4'
const PICTURE = 'M4 5h16v14H4zM4 16l4.5-5 4 4.5 2.5-2.5 5 5M15.5 9.5h.01'
const PICTURES = /\.(jpe?g|jfif|png|gif|webp|avif|bmp|svg|hei[cf]|tiff?)$/i
/** The width of the small copy that the preview shows. It is twice that of the preview, for high-resolution screens. */
const PREVIEW_WIDTH = 400
const PREVIEW_LIMIT = 60 * 1024 * 1024
const THUMBNAIL_WIDTH = 160
const SCROLL_PAUSE_MS = 150

/** Creates a row of the list of files. The list finds the row with the keyboard focus by its id. */
export function createFileRow({ name, isFolder, size, modifiedAt }: FolderEntry, id: string): HTMLElement {
  return createElement(
    'div',
    { className: 'file', id, attributes: { role: 'option' } },
    createIconFromSvgPath(isFolder ? FOLDER : PICTURES.test(name) ? PICTURE : FILE),
    createElement('span', { className: 'name', attributes: { title: name } }, name),
    createElement('span', { className: 'fact' }, new Date(modifiedAt).toLocaleDateString()),
    createElement('span', { className: 'fact size' }, isFolder ? '' : sizeText(size)),
  )
}

/**
 * Returns a function that replaces the icon of a picture's row by a thumbnail, because the names that cameras give say
 * nothing about a photo. Only loads the thumbnails of rows at which the user has stopped scrolling: a folder can have
 * thousands of photos, and an iPhone's photo takes a second.
 */
export function createThumbnailLoader(list: HTMLElement): (entry: FolderEntry, row: HTMLElement) => void {
  const thumbnails = new WeakMap<Element, { image: HTMLImageElement; address: string; timer?: number }>()
  const observer = new IntersectionObserver(
    (changes) => {
      for (const { target, isIntersecting } of changes) {
        const thumbnail = thumbnails.get(target)!
        const { image, address } = thumbnail
        clearTimeout(thumbnail.timer)
        if (isIntersecting)
          thumbnail.timer = window.setTimeout(() => (image.src ||= address), SCROLL_PAUSE_MS)
        else if (!image.complete) image.removeAttribute('src')
      }
    },
    { root: list },
  )
  return ({ name, path, size }, row) => {
    if (!PICTURES.test(name) || size > PREVIEW_LIMIT) return
    const image = createElement('img', { alt: '', decoding: 'async', fetchPriority: 'low' })
    image.addEventListener('load', () => row.firstElementChild!.replaceWith(image), { once: true })
    thumbnails.set(row, { image, address: smallCopyAddress(path, THUMBNAIL_WIDTH) })
    observer.observe(row)
  }
}

/** Creates the row in which the user types the name or the address of a folder. */
export function createFolderFieldRow(field: HTMLInputElement): HTMLElement {
  return createElement('div', { className: 'file new' }, createIconFromSvgPath(FOLDER), field)
}

/** Creates a preview of a picture with its name. Returns an empty list if the file isn't a picture, or is too large. */
export function createPreviewElementsIfPicture({ name, path, size }: FolderEntry): HTMLElement[] {
  if (!PICTURES.test(name) || size > PREVIEW_LIMIT) return []
  const src = smallCopyAddress(path, PREVIEW_WIDTH)
  return [
    createElement('img', { src, alt: '', decoding: 'async', fetchPriority: 'high' }),
    createElement('p', {}, name),
  ]
}

/** The address of a smaller copy. Browsers can't show the originals of some photos, such as those of iPhones. */
const smallCopyAddress = (path: string, width: number) =>
  `/local-file/${encodeURIComponent(path)}?width=${width}`

function sizeText(bytes: number): string {
  if (bytes < 1000) return `${bytes} B`
  if (bytes < 1_000_000) return `${Math.round(bytes / 1000)} kB`
  return `${(bytes / 1_000_000).toFixed(1)} MB`
}

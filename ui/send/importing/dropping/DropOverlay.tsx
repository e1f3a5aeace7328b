import { useState, type DragEvent, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { Upload } from 'lucide-react'
import toast from 'react-hot-toast'
import { hostBridge } from '../../../bridge'
import { appStore } from '../../../appStore'
import { invalidateCachedPhoto } from '../../../parts/loadableAddress'
import { isImageFileDrag, isImportableImage } from '../importableImages'
import { currentPhotoDropTarget } from './currentPhotoDropTarget'
import { readFilesDuringDropEvent } from './readFilesDuringDropEvent'
import { toStagedFile, type StagedFile } from '../stagedFiles'
import styles from './DropOverlay.module.css'

/**
 * Imports photos and folders of photos that are dropped anywhere on the window. On some screens, they aren't imported:
 * the collage editor, for example, adds them to the collage (see `usePhotoDropTarget`).
 */
export function DropOverlay({ children }: { children: ReactNode }) {
  /** The text on the overlay. Null while nothing is dragged. */
  const [hint, setHint] = useState<string | null>(null)
  const take = (event: DragEvent, next?: () => void) => {
    if (!isImageFileDrag(event.dataTransfer)) return
    event.preventDefault()
    next?.()
  }

  return (
    <div
      className={styles.area}
      // The overlay must appear immediately. Browsers drop files on the element that was last under the pointer.
      // Without the overlay, that element can be a tile that has just been replaced, and the photo would be lost.
      onDragEnter={(event) =>
        take(event, () => flushSync(() => setHint(currentPhotoDropTarget()?.hint ?? 'Drop to crop')))
      }
      onDragOver={(event) => take(event)}
      // If `relatedTarget` is missing, the drag has left the whole window, and not only one element in it.
      onDragLeave={({ relatedTarget }) => !relatedTarget && setHint(null)}
      onDrop={(event) =>
        take(event, () => {
          setHint(null)
          void readFilesDuringDropEvent(event.dataTransfer).then(openDroppedPhotos)
        })
      }
    >
      {children}
      {hint && (
        <div className={styles.overlay}>
          <Upload aria-hidden />
          {hint}
        </div>
      )}
    </div>
  )
}

const noticeEveryMs = 400
const notice = { id: 'dropped-photos' }

async function openDroppedPhotos(dropped: File[]): Promise<void> {
  const photos = dropped.filter(({ name }) => isImportableImage(name))
  const isOtherPicture = ({ name, type }: File) => type.startsWith('image/') && !isImportableImage(name)
  if (photos.length === 0) {
    return void toast.error('Orvella opens JPEG, PNG, WebP, HEIC and TIFF photos.', notice)
  }
  const files: StagedFile[] = []
  let place = 1
  const showProgress = () => toast.loading(`Opening photo ${place} of ${photos.length}...`, notice)
  const timer = window.setInterval(showProgress, noticeEveryMs)
  // Opens the photos one after another, so that only one photo at a time is in memory.
  for (const photo of photos) {
    const staged = await stageDroppedFile(photo)
    if (staged) files.push(staged)
    place += 1
  }
  window.clearInterval(timer)
  const all = photos.length + dropped.filter(isOtherPicture).length
  const missing = all - files.length
  const which = all === 1 ? 'The photo' : `${missing} of ${all} photos`
  if (missing > 0) toast.error(`${which} couldn't be opened.`, notice)
  else toast.dismiss(notice.id)
  if (files.length === 0) return
  const target = currentPhotoDropTarget()
  if (target) target.take(files)
  else appStore.getActions().userCollections.requestPhotoImport({ files })
}

/**
 * Uses the user's own file if its path is known, because scenes and collages may need the photo again later. Otherwise,
 * copies the photo into a temp file. Returns null if the copying fails.
 */
async function stageDroppedFile(file: File): Promise<StagedFile | null> {
  try {
    const own = await hostBridge.getPathForFile(file)
    if (own) {
      invalidateCachedPhoto(own)
      return toStagedFile(own, file.name)
    }
    const bytes = new Uint8Array(await file.arrayBuffer())
    const path = await hostBridge.file.writeTempFromBytes(file.name, bytes)
    return { ...toStagedFile(path, file.name), isCopy: true }
  } catch (error) {
    console.error('Failed to stage dropped image:', error)
    return null
  }
}

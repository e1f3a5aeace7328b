import { useEffect } from 'react'
import { isDialogOpen } from '../../../parts/isDialogOpen'
import type { StagedFile } from '../stagedFiles'

interface PhotoDropTarget {
  /** The text that the window shows while photos are dragged over it. */
  hint: string
  take(photos: StagedFile[]): void
}

let current: PhotoDropTarget | null = null

/** The screen that takes dropped photos. Null if they are imported, for example because a dialog covers the screen. */
export const currentPhotoDropTarget = (): PhotoDropTarget | null => (isDialogOpen() ? null : current)

/** Gives photos that are dropped on the window to the current screen. With null, they are imported as usual. */
export function usePhotoDropTarget(target: PhotoDropTarget | null): void {
  useEffect(() => {
    current = target
    return () => void (current = null)
  })
}

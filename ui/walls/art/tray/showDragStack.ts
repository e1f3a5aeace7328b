import type { DragEvent } from 'react'
import type { StagedArt } from '../wallArt'
import styles from './ArtPanel.module.css'

const CENTRE_PX = 36

/** Makes the browser draw several dragged pictures as a small stack, with the number of pictures. */
export function showDragStack(event: DragEvent, pieces: readonly StagedArt[]): void {
  const stack = document.createElement('div')
  stack.className = styles.stack!
  for (const { id } of pieces.slice(0, 3)) {
    // Uses the addresses of the tray's pictures, which the browser has already loaded. Other pictures wouldn't have
    // loaded when the browser creates the drag image.
    const shown = document.querySelector<HTMLImageElement>(`[data-staged="${id}"] img`)
    const copy = document.createElement('img')
    if (shown) copy.src = shown.currentSrc || shown.src
    stack.append(copy)
  }
  const count = document.createElement('span')
  count.textContent = String(pieces.length)
  stack.append(count)
  document.body.append(stack)
  event.dataTransfer.setDragImage(stack, CENTRE_PX, CENTRE_PX)
  // The browser copies the element as soon as this event has been handled, so the element is removed in the next task.
  setTimeout(() => stack.remove())
}

import { hostBridge } from '../bridge'

let works = 0

/**
 * Protects work that would be lost if the page closed, such as sending ten pictures one after another. Until the work
 * ends, closing the window only minimises it, the page isn't reloaded, and Orvella asks before it quits.
 */
export async function withPageKeptOpen<T>(work: () => Promise<T>): Promise<T> {
  if (++works === 1) setBusy(true)
  try {
    return await work()
  } finally {
    if (--works === 0) setBusy(false)
  }
}

function setBusy(isBusy: boolean): void {
  if (isBusy) window.addEventListener('beforeunload', preventClosing)
  else window.removeEventListener('beforeunload', preventClosing)
  // The request fails if the host has ended. There is nothing left to protect then, so the error is ignored.
  hostBridge?.window.setBusy(isBusy).catch(() => {})
}

const preventClosing = (event: Event) => event.preventDefault()

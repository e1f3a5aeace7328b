import { hostBridge } from '../bridge'

let works = 0

/**
 * Protects work that would be lost if the page closed, such as sending ten pictures one after another. Until the work
 * ends, closing the window only minimises it, the page isn't reloaded, and Orvella asks before it quits.
 */
export async function withPageKeptOpen<T>(work: () => Promise<T>): Promise<T> {
  const end = keepPageOpen()
  try {
    return await work()
  } finally {
    end()
  }
}

/** Like `withPageKeptOpen`, but the protection ends when the returned function is called. */
export function keepPageOpen(): () => void {
  if (++works === 1) setBusy(true)
  return () => {
    if (--works === 0) setBusy(false)
  }
}

function setBusy(isBusy: boolean): void {
  if (isBusy) window.addEventListener('beforeunload', preventClosing)
  else window.removeEventListener('beforeunload', preventClosing)
  // The request fails if the host has ended. There is nothing left to protect then, so the error is ignored.
  hostBridge.window.setBusy(isBusy).catch(() => {})
}

const preventClosing = (event: Event) => event.preventDefault()

/**
 * Runs `work`. If the page ends before `work` does, for example because the computer is shut down, the next page shows
 * `text`.
 */
export async function tellIfPageEnds<T>(text: string, work: () => Promise<T>): Promise<T> {
  const setUnfinished = (isUnfinished: boolean) =>
    void hostBridge.window.tellIfPageEnds(text, isUnfinished).catch(() => {})
  setUnfinished(true)
  try {
    return await work()
  } finally {
    setUnfinished(false)
  }
}

let works = 0

/**
 * Protects work that would be lost if the page closed, such as sending ten pictures one after another. Until the work
 * ends, closing the window only minimises it, and the page isn't reloaded.
 */
export async function withWorkUnderWay<T>(work: () => Promise<T>): Promise<T> {
  if (++works === 1) window.addEventListener('beforeunload', stay)
  try {
    return await work()
  } finally {
    if (--works === 0) window.removeEventListener('beforeunload', stay)
  }
}

const stay = (event: Event) => event.preventDefault()

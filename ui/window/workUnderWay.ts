let works = 0

/**
 * What a page does ends with the page, such as the other nine of ten pictures that are being sent. While such work
 * runs, closing the window only puts it out of the way, and it isn't loaded anew.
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

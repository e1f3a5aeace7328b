import { useEffect, useRef, type RefObject } from 'react'

interface NextPage {
  load(): void
  /** Another one after each page that has arrived: the mark may still be in sight then. */
  page: string
  hasFailed: boolean
}

/** Asks for the next page when the mark below the last one comes near. */
export function useNextPage(mark: RefObject<HTMLElement | null>, { load, page, hasFailed }: NextPage): void {
  const latest = useRef(load)
  useEffect(() => void (latest.current = load))

  useEffect(() => {
    const main = document.querySelector('.main-content')
    const element = mark.current
    if (!main || !element) return
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && latest.current(),
      { root: main, rootMargin: '240px' },
    )
    const observe = () => observer.observe(element)
    // A server that is down isn't asked without end: the user's next move tries again.
    if (hasFailed) main.addEventListener('scroll', observe, { once: true })
    else observe()
    return () => {
      observer.disconnect()
      main.removeEventListener('scroll', observe)
    }
  }, [mark, page, hasFailed])
}

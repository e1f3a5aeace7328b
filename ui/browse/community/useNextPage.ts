import { useEffect, useRef, type RefObject } from 'react'

interface NextPage {
  load(): void
  /** A text that changes with each loaded page, so that the next page is loaded too if `mark` is still visible. */
  page: string
  hasFailed: boolean
}

/** Loads the next page when `mark`, the element below the list, is nearly visible. */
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
    // After a failure, only the user's next scrolling tries again, so that the server isn't asked endlessly.
    if (hasFailed) main.addEventListener('scroll', observe, { once: true })
    else observe()
    return () => {
      observer.disconnect()
      main.removeEventListener('scroll', observe)
    }
  }, [mark, page, hasFailed])
}

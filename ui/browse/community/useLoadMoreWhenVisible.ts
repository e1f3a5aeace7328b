import { useEffect, useRef, type RefObject } from 'react'

interface NextPage {
  load(): void
  /** Changes with each loaded page, so that the next page is loaded too if the end of the list is still visible. */
  pageKey: string
  hasFailed: boolean
}

/** Loads the next page when `endOfList`, the element below the list, is nearly visible. */
export function useLoadMoreWhenVisible(
  endOfList: RefObject<HTMLElement | null>,
  { load, pageKey, hasFailed }: NextPage,
): void {
  const latest = useRef(load)
  useEffect(() => void (latest.current = load))

  useEffect(() => {
    const main = document.querySelector('.main-content')
    const element = endOfList.current
    if (!main || !element) return
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && latest.current(),
      { root: main, rootMargin: '240px' },
    )
    const observe = () => observer.observe(element)
    // After a failure, the page is requested again only when the user scrolls, so that the server isn't asked
    // endlessly.
    if (hasFailed) main.addEventListener('scroll', observe, { once: true })
    else observe()
    return () => {
      observer.disconnect()
      main.removeEventListener('scroll', observe)
    }
  }, [endOfList, pageKey, hasFailed])
}

import { createContext, useContext, useLayoutEffect, useRef, type ReactNode, type RefObject } from 'react'
import { useLocation, useNavigationType } from 'react-router'
import { unfinishedWork } from './storedHistory'

const scrollerAttribute = 'data-screen-scroller'

/** Marks the element that scrolls if a screen's header and panels stay in place. Other screens scroll as a whole. */
export const screenScrollerMark = { [scrollerAttribute]: '' }

const mainContent = () => document.querySelector<HTMLElement>('.main-content')

/** The element that scrolls the current screen. */
export const screenScroller = () =>
  mainContent()?.querySelector<HTMLElement>(`[${scrollerAttribute}]`) ?? mainContent()

/**
 * The scroll position at which the current screen begins. This is 0 or, after "Go back", the position at which the user
 * has left the screen.
 */
const ScreenStart = createContext<RefObject<number>>({ current: 0 })

/**
 * Scrolls to the top when another screen opens. After "Go back", scrolls to where the user left the screen. A screen
 * that opens at a section scrolls there itself.
 */
export function ScrollReset({ children }: { children?: ReactNode }) {
  const start = useRef(0)
  return (
    <ScreenStart value={start}>
      <ScrollAfterNavigation />
      {children}
    </ScreenStart>
  )
}

function ScrollAfterNavigation() {
  const { pathname, search, state } = useLocation()
  const opensAtSection = Boolean((state as { section?: string } | null)?.section)
  return (
    <>
      {/* This component comes first, because the effects below and in the screen use the start that it chooses. */}
      <ScreenStartChooser opensAtSection={opensAtSection} />
      {!opensAtSection && <ScrollToStart place={pathname + search} />}
    </>
  )
}

function ScrollToStart({ place }: { place: string }) {
  useMainScrollReset(place)
  return null
}

/**
 * Scrolls a screen to its start (see `ScreenStart`) when it opens and when a trigger changes. Does so several times,
 * because the screen may still be growing.
 */
export function useMainScrollReset(...triggers: unknown[]): void {
  const start = useContext(ScreenStart)
  useLayoutEffect(() => {
    const toStart = () => screenScroller()?.scrollTo(0, start.current)
    toStart()
    let frame = requestAnimationFrame(() => {
      toStart()
      frame = requestAnimationFrame(toStart)
    })
    const timer = setTimeout(toStart)
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
    // eslint-disable-next-line react-hooks/exhaustive-deps -- the caller chooses the triggers
  }, triggers)
}

/** How long a screen is kept at its stored scroll position while it loads its content, in milliseconds. */
const longestGrowthMs = 10_000

/**
 * The name under which the history stores how far the user has scrolled a place, in pixels. The history outlives the
 * page, so the screen is also where the user has left it if the window was closed.
 */
const scrollPosition = 'scroll position'

/** Stores how far the user has scrolled each screen, and chooses where a screen begins that is shown again. */
function ScreenStartChooser({ opensAtSection }: { opensAtSection: boolean }) {
  const start = useContext(ScreenStart)
  const { key } = useLocation()
  const move = useNavigationType()
  useLayoutEffect(() => {
    const main = mainContent()
    if (!main) return
    const scrolled = unfinishedWork.get(key, scrollPosition) as number | undefined
    start.current = (move === 'POP' && !opensAtSection && scrolled) || 0

    const endsAt = performance.now() + longestGrowthMs
    // Repeats this until the user does something, because the browser scrolls when the screen's content is replaced.
    const keepPosition = () => {
      if (start.current === 0 || performance.now() > endsAt) return
      screenScroller()?.scrollTo(0, start.current)
      frame = requestAnimationFrame(keepPosition)
    }
    let frame = requestAnimationFrame(keepPosition)

    const listening = new AbortController()
    const options = { signal: listening.signal, capture: true, passive: true }
    const storePosition = () => {
      // After "Go back", `keepPosition` scrolls the screen to the stored position until the user does something. The
      // positions on the way there must not replace the stored one.
      if (start.current === 0) unfinishedWork.set(key, scrollPosition, screenScroller()?.scrollTop ?? 0)
    }
    main.addEventListener('scroll', storePosition, options)
    // Once the user does something, such as choosing another tab, the next reset scrolls to the top.
    const onUse = () => void (start.current = 0)
    for (const type of ['pointerdown', 'keydown', 'wheel']) window.addEventListener(type, onUse, options)
    return () => {
      listening.abort()
      cancelAnimationFrame(frame)
    }
  }, [start, key, move, opensAtSection])
  return null
}

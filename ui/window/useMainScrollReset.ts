import { useLayoutEffect, useState } from 'react'
import { useLocation, useNavigationType } from 'react-router'

const mainContent = () => document.querySelector('.main-content')

/** The scroll position at which the current screen begins. After "Go back", it is where the user has left the screen. */
let start = 0

/** How long a screen that is shown again may take to load its content, in milliseconds. */
const longestGrowthMs = 10_000

/**
 * After "Go back" or "Go forward", scrolls a screen to where the user left it, unless `opensAtSection` is true. Call
 * this hook before `useMainScrollReset`, because that hook uses the position that this one chooses.
 */
export function useScrollMemory(opensAtSection: boolean): void {
  const { key } = useLocation()
  const move = useNavigationType()
  /** How far the user has scrolled in each place of the history, in pixels, by the place's key. */
  const [scrolledIn] = useState(() => new Map<string, number>())
  useLayoutEffect(() => {
    const main = mainContent()
    if (!main) return
    start = (move === 'POP' && !opensAtSection && scrolledIn.get(key)) || 0

    const endsAt = performance.now() + longestGrowthMs
    // Repeats this until the user does something, because the browser scrolls when the screen's content is replaced.
    const keepPosition = () => {
      if (start === 0 || performance.now() > endsAt) return
      main.scrollTo(0, start)
      frame = requestAnimationFrame(keepPosition)
    }
    let frame = requestAnimationFrame(keepPosition)

    const listening = new AbortController()
    const options = { signal: listening.signal, capture: true, passive: true }
    main.addEventListener('scroll', () => scrolledIn.set(key, main.scrollTop), options)
    // Once the user does something, such as choosing another tab, the next reset scrolls to the top.
    const onUse = () => void (start = 0)
    for (const type of ['pointerdown', 'keydown', 'wheel']) window.addEventListener(type, onUse, options)
    return () => {
      listening.abort()
      cancelAnimationFrame(frame)
    }
  }, [key, move, opensAtSection, scrolledIn])
}

/**
 * Scrolls a screen to its start when a trigger changes. Does so several times, because the screen may still be growing.
 */
export function useMainScrollReset(...triggers: unknown[]): void {
  useLayoutEffect(() => {
    const toStart = () => mainContent()?.scrollTo(0, start)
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

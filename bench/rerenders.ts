import type { Page } from 'playwright-core'

declare global {
  interface Window {
    rerendered: Set<Element>
    rerenderSelector: string
  }
}

/**
 * Counts the elements matching the selector that React renders again while `event` runs. An element also counts if only
 * a part of it is rendered again. The page must have been loaded with `renderTrackerScript` as an init script.
 */
export async function countRerenderedElements(
  page: Page,
  selector: string,
  event: () => unknown,
): Promise<number> {
  await page.evaluate((selector) => {
    window.rerenderSelector = selector
    window.rerendered.clear()
  }, selector)
  await event()
  await page.waitForTimeout(200)
  return page.evaluate(() => window.rerendered.size)
}

/**
 * Records what React renders, for `countRerenderedElements`. Must run in the page before the page's own scripts. React
 * reports everything that it renders to its developer tools, so this function takes their place.
 */
export function renderTrackerScript(): void {
  interface Fiber {
    tag: number
    flags: number
    alternate: Fiber | null
    child: Fiber | null
    sibling: Fiber | null
    stateNode: unknown
  }
  const elementOf = (fiber: Fiber | null): Element | null =>
    fiber && (fiber.stateNode instanceof Element ? fiber.stateNode : elementOf(fiber.child))
  const visit = (fiber: Fiber) => {
    const before = fiber.alternate
    if (!before) return
    const isFunction = fiber.tag === 0 || fiber.tag === 15
    const element =
      isFunction && (fiber.flags & 1) === 1 && elementOf(fiber)?.closest(window.rerenderSelector)
    if (element) window.rerendered.add(element)
    if (fiber.child === before.child) return
    for (let child = fiber.child; child; child = child.sibling) visit(child)
  }
  window.rerendered = new Set()
  window.rerenderSelector = 'none'
  Object.assign(window, {
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_id: number, root: { current: Fiber }) => visit(root.current),
      onCommitFiberUnmount() {},
      onPostCommitFiberRoot() {},
    },
  })
}

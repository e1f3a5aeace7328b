/** The duration and the easing of a grid's animations. */
export const motion = { duration: 220, easing: 'cubic-bezier(0.2, 0, 0, 1)' }

export const prefersReducedMotion = () => window.matchMedia('(prefers-reduced-motion: reduce)').matches

/**
 * Cancels running animations, so that positions can be measured. Pass all elements in one call: measuring after each
 * cancelled animation would make the browser lay out the page each time.
 */
export function cancelAnimations(elements: Iterable<Element>): void {
  for (const element of elements) for (const animation of element.getAnimations()) animation.cancel()
}

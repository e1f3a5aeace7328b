import type { MouseEvent } from 'react'

/**
 * Whether a click hit the element itself and none of its controls. A click in a menu of these controls doesn't count
 * either. React reports such a click to the element too, although the menu is elsewhere in the page.
 */
export const isOnBackground = ({ target, currentTarget }: MouseEvent): boolean =>
  target instanceof Element && currentTarget.contains(target) && !target.closest('a, button, input')

import type { MouseEvent } from 'react'

/**
 * Whether a click hit the element itself and none of its controls. React also reports clicks in the menus of these
 * controls, although the menus are elsewhere in the page: they don't count.
 */
export const isOnBackground = ({ target, currentTarget }: MouseEvent): boolean =>
  target instanceof Element && currentTarget.contains(target) && !target.closest('a, button, input')

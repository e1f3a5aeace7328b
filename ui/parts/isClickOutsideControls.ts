import type { MouseEvent } from 'react'

/**
 * Whether a click hit an element, but none of the controls in it. Clicks in the menus of these controls don't count
 * either: React reports them to the element, although the menus are elsewhere in the page.
 */
export const isClickOutsideControls = ({ target, currentTarget }: MouseEvent): boolean =>
  target instanceof Element &&
  currentTarget.contains(target) &&
  !target.closest('a, button, input, label, select, textarea')

import type { MouseEvent } from 'react'

/** Whether a click has met none of the controls, nor a menu of theirs, which lies elsewhere on the page. */
export const isBeside = ({ target, currentTarget }: MouseEvent): boolean =>
  target instanceof Element && currentTarget.contains(target) && !target.closest('a, button, input')

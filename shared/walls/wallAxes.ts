import type { WallRect } from './wallGeometry'

/** Positions are rounded to millimetres, so the edges of aligned TVs may differ by this many centimetres. */
export const ALIGNED_WITHIN_CM = 0.3

export type Axis = 'x' | 'y'
/** The name of the field with a screen's length on each axis. */
export const sideOn = { x: 'width', y: 'height' } as const
/** For each axis, the other one. */
export const crossOf = { x: 'y', y: 'x' } as const

/** The distance between two screens on one axis. Negative if they overlap there. */
export const distance = (axis: Axis, one: WallRect, other: WallRect): number =>
  Math.max(other[axis] - one[axis] - one[sideOn[axis]], one[axis] - other[axis] - other[sideOn[axis]])

export const middleOf = (screen: WallRect, axis: Axis): number => screen[axis] + screen[sideOn[axis]] / 2

import type { CSSProperties } from 'react'
import type { MatDetail, MatShadow } from '../../../shared/frameMatting'

/** A mat's depth as the window draws it; the host paints the same into the file. */

export const insetShadow = ({ size, opacity }: MatShadow, spread: number) =>
  `inset 0 0 ${size}px ${spread * size}px rgb(0 0 0 / ${opacity})`

export const dropShadow = (shadow: MatShadow | null | undefined) =>
  shadow
    ? `0 ${0.6 * shadow.size}px ${shadow.size}px ${0.06 * shadow.size}px rgb(0 0 0 / ${shadow.opacity})`
    : undefined

/** What lies on the edge of a picture in its opening. */
export const depthStyle = ({ innerShadow, bevel }: MatDetail): CSSProperties => ({
  boxShadow: innerShadow ? insetShadow(innerShadow, 0.35) : undefined,
  ...(bevel && {
    borderStyle: 'solid',
    borderWidth: bevel.width,
    borderColor: `${bevel.top} ${bevel.right} ${bevel.bottom} ${bevel.left}`,
  }),
})

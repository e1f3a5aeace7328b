import type { CSSProperties } from 'react'
import type { MatDetail, MatShadow } from '../../../../shared/frameMatting'

// CSS that previews the shadows and the bevel of a mat. The host draws the same shadows and bevel into the file for the
// TV.

export const innerBoxShadow = ({ size, opacity }: MatShadow, spreadPerSize: number) =>
  `inset 0 0 ${size}px ${spreadPerSize * size}px rgb(0 0 0 / ${opacity})`

export const outerBoxShadow = (shadow: MatShadow | null | undefined) =>
  shadow
    ? `0 ${0.6 * shadow.size}px ${shadow.size}px ${0.06 * shadow.size}px rgb(0 0 0 / ${shadow.opacity})`
    : undefined

/** The CSS of the shadow and the bevel at the edge of the mat's opening. */
export const matDepthCss = ({ innerShadow, bevel }: MatDetail): CSSProperties => ({
  boxShadow: innerShadow ? innerBoxShadow(innerShadow, 0.35) : undefined,
  ...(bevel && {
    borderStyle: 'solid',
    borderWidth: bevel.width,
    borderColor: `${bevel.top} ${bevel.right} ${bevel.bottom} ${bevel.left}`,
  }),
})

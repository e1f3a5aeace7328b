/*
 * Draws a small picture of how TVs hang on a wall, as an SVG that takes its colour from the text
 * around it. `wallIconOutlines` turns the panels into rectangles in a space 24 units high, and a
 * wide wall makes the icon wider instead of flatter. The icon for a single TV takes the same path
 * with one fixed panel.
 */
import { useMemo, type CSSProperties } from 'react'
import { LayoutGrid } from 'lucide-react'
import type { Orientation } from '../../shared/bridge/pictures'
import type { WallPanel } from '../../shared/bridge/settings'
import { wallIconOutlines } from './wallIconOutlines'

interface WallIconProps {
  panels?: readonly WallPanel[]
  className?: string
  style?: CSSProperties
  squeeze?: boolean
}

/**
 * One shared array, because a new `[]` per render would make `useMemo` compute the outlines again
 * each time.
 */
const nothing: readonly WallPanel[] = []

/** Draws the outlines of a wall's TVs, arranged as on the wall. Without panels, draws a general icon. */
export function WallIcon({ panels = nothing, className, style, squeeze = true }: WallIconProps) {
  const { width, screens } = useMemo(() => wallIconOutlines(panels, squeeze), [panels, squeeze])
  if (panels.length === 0) return <LayoutGrid aria-hidden className={className} style={style} />
  // With a width of 48, the attribute says 2em and the inline style 2.4rem. The inline style wins
  // over the attribute, and a width in the caller's `style` wins over both.
  const isWide = width > 24
  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${width} 24`}
      width={isWide ? `${width / 24}em` : '1em'}
      height="1em"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.5}
      strokeLinejoin="round"
      overflow="visible"
      className={className}
      style={{ ...(isWide && { width: `${(1.2 * width) / 24}rem` }), ...style }}
    >
      {screens.map(({ key, ...screen }) => (
        <rect key={key} {...screen} rx={1} />
      ))}
    </svg>
  )
}

const singlePanels = {
  landscape: [{ tvKey: 'tv', x: 0, y: 0, sizeInches: 65, orientation: 'landscape' }],
  portrait: [{ tvKey: 'tv', x: 0, y: 0, sizeInches: 65, orientation: 'portrait' }],
} satisfies Record<Orientation, WallPanel[]>

interface SingleTvIconProps extends Omit<WallIconProps, 'panels' | 'squeeze'> {
  orientation?: Orientation | null
}

export function SingleTvIcon({ orientation, ...rest }: SingleTvIconProps) {
  // A missing or null orientation counts as landscape.
  return (
    <WallIcon
      {...rest}
      panels={singlePanels[orientation === 'portrait' ? 'portrait' : 'landscape']}
      squeeze={false}
    />
  )
}

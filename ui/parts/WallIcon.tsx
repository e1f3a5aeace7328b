import { useMemo, type CSSProperties } from 'react'
import { LayoutGrid } from 'lucide-react'
import type { Orientation } from '../../shared/bridge/pictures'
import type { WallPanel } from '../../shared/bridge/settings'
import { wallIconOutlines } from './wallIconOutlines'

interface WallIconProps {
  panels?: readonly WallPanel[]
  className?: string
  style?: CSSProperties
  /** Text for screen readers. Leave it out if the wall's name stands beside the icon. */
  title?: string
  squeeze?: boolean
}

const nothing: readonly WallPanel[] = []

/** Draws the outlines of a wall's TVs, arranged as on the wall. */
export function WallIcon({ panels = nothing, className, style, title, squeeze = true }: WallIconProps) {
  const { width, screens } = useMemo(() => wallIconOutlines(panels, squeeze), [panels, squeeze])
  const announced = title ? { role: 'img', 'aria-label': title } : { 'aria-hidden': true }
  if (panels.length === 0) return <LayoutGrid {...announced} className={className} style={style} />
  const isWide = width > 24
  return (
    <svg
      {...announced}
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
      {title && <title>{title}</title>}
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
  return (
    <WallIcon
      {...rest}
      panels={singlePanels[orientation === 'portrait' ? 'portrait' : 'landscape']}
      squeeze={false}
    />
  )
}

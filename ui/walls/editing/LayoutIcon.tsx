import type { WallLayout } from '../../../shared/walls/wallGeometry'

const screens: Record<WallLayout, [x: number, y: number, width: number, height: number][]> = {
  row: [
    [1, 3, 4, 10],
    [6, 3, 4, 10],
    [11, 3, 4, 10],
  ],
  column: [
    [3, 1, 10, 4],
    [3, 6, 10, 4],
    [3, 11, 10, 4],
  ],
  grid: [
    [1.5, 1.5, 5.5, 5.5],
    [9, 1.5, 5.5, 5.5],
    [1.5, 9, 5.5, 5.5],
    [9, 9, 5.5, 5.5],
  ],
}

export const LayoutIcon = ({ layout }: { layout: WallLayout }) => (
  <svg viewBox="0 0 16 16" width="16" height="16" fill="none" stroke="currentColor" aria-hidden>
    {screens[layout].map(([x, y, width, height]) => (
      <rect key={`${x} ${y}`} {...{ x, y, width, height }} rx={0.8} />
    ))}
  </svg>
)

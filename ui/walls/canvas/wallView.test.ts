import { expect, test } from 'vitest'
import { arrangePanels, panelRect } from '../../../shared/walls/wallGeometry'
import { defaultViewpoint, labelSideOf, viewOf, zoomedViewpoint } from './wallView'

const tv = { sizeInches: 65, orientation: 'landscape', x: 0, y: 0 } as const
const pair = arrangePanels([{ ...tv, tvKey: 'a' }, { ...tv, tvKey: 'b' }], 'row', 5) // prettier-ignore
const canvas = { width: 1000, height: 600 }

test('a wall is in the middle of the canvas, with space around it', () => {
  const { scale, left, top } = viewOf(pair, canvas, defaultViewpoint)
  const [first, last] = pair.map(panelRect) as [ReturnType<typeof panelRect>, ReturnType<typeof panelRect>]
  const edges = [left + first.x * scale, canvas.width - (left + (last.x + last.width) * scale)]
  expect(edges[0]).toBeCloseTo(edges[1]!)
  expect(edges[0]).toBeGreaterThan(48)
  expect(top + (first.height / 2) * scale).toBeCloseTo(canvas.height / 2)
  expect(viewOf([], canvas, defaultViewpoint).scale).toBeCloseTo(504 / (170 + 42))
})

test('zooming keeps the middle of the canvas in place and stops at its limits', () => {
  const point = { zoom: 1, x: 100, y: -40 }
  expect(zoomedViewpoint(point, 2)).toEqual({ zoom: 2, x: 200, y: -80 })
  expect([zoomedViewpoint(point, 9).zoom, zoomedViewpoint(point, 0.1).zoom]).toEqual([4, 0.4])
})

test.each([
  ['row', 1, ['above', 'above', 'above']],
  ['column', 1, ['above', 'none', 'below']],
  // With this scale, the names fit between the TVs.
  ['column', 9, ['above', 'above', 'above']],
] as const)('the names of TVs in a %s at %s px per cm cover no picture', (layout, scale, sides) => {
  const panels = arrangePanels(
    ['a', 'b', 'c'].map((tvKey) => ({ ...tv, tvKey })),
    layout,
    5,
  )
  expect(panels.map((panel) => labelSideOf(panel, panels, scale))).toEqual(sides)
})

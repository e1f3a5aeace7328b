import type { Wall, WallPanel } from './bridge/settings'
import { clampGapCm, MIN_GAP_CM, panelRect, roundToMillimetre, type WallRect } from './wallGeometry'

/**
 * Moves a wall's TVs so that neighbours are `gap` centimetres apart, and keeps their arrangement: TVs that were aligned
 * stay aligned. `resizedPanels` are the same TVs in the same order, with their new sizes.
 */
export function respacePanels(
  { panels, gapCm: formerGap }: Pick<Wall, 'panels' | 'gapCm'>,
  gap: number = formerGap,
  resizedPanels: readonly WallPanel[] = panels,
): WallPanel[] {
  if (panels.length < 2) return [...resizedPanels]
  const gaps = { former: clampGapCm(formerGap), next: clampGapCm(gap) }
  const screens = panels.map((panel, index): Screen => ({
    ...panelRect(panel),
    size: panelRect(resizedPanels[index]!),
  }))
  const x = placeOnAxis('x', screens, gaps, (one, other) => neighbourAxis(one, other) === 'x')
  // Whether two TVs overlap horizontally or nearly do, so that they need a vertical gap. TVs that hung diagonally can
  // get into this position when their sizes change.
  const areTooNear = (one: Screen, other: Screen) =>
    distance('x', { ...one.size, x: x.get(one)! }, { ...other.size, x: x.get(other)! }) < MIN_GAP_CM - 0.1
  const y = placeOnAxis('y', screens, gaps, (one, other) => {
    const axis = neighbourAxis(one, other)
    return (
      axis !== 'x' && (areTooNear(one, other) || (axis === 'y' && hasKeptSize(one) && hasKeptSize(other)))
    )
  })
  return resizedPanels.map((panel, index) => ({
    ...panel,
    x: roundToMillimetre(x.get(screens[index]!)!),
    y: roundToMillimetre(y.get(screens[index]!)!),
  }))
}

/** Positions are rounded to millimetres, so the edges of aligned TVs may differ by this many centimetres. */
const ALIGNED_WITHIN_CM = 0.3

type Axis = 'x' | 'y'
const sideOn = { x: 'width', y: 'height' } as const
const crossOf = { x: 'y', y: 'x' } as const

/** A screen at its old place and with its old size. `size` has the new size. */
interface Screen extends WallRect {
  size: WallRect
}

const hasKeptSize = ({ width, size }: Screen): boolean => size.width === width

/** The distance between two screens on one axis. Negative if they overlap there. */
const distance = (axis: Axis, one: WallRect, other: WallRect): number =>
  Math.max(other[axis] - one[axis] - one[sideOn[axis]], one[axis] - other[axis] - other[sideOn[axis]])

/** "x" for TVs that hang beside each other, "y" for TVs above each other, and null for TVs that hang diagonally. */
function neighbourAxis(one: WallRect, other: WallRect): Axis | null {
  const [across, down] = [distance('x', one, other), distance('y', one, other)]
  if (across >= 0 && down >= 0) return null
  return across > down ? 'x' : 'y'
}

interface Span {
  start: number
  end: number
}

/** The gap between neighbouring TVs, before and after the change. */
interface Gaps {
  former: number
  next: number
}

/** The new left edge of each screen (for the x axis) or its top edge (for the y axis), in centimetres. */
type Places = Map<Screen, number>
type AreNeighbours = (one: Screen, other: Screen) => boolean

const middleOf = (screen: WallRect, axis: Axis) => screen[axis] + screen[sideOn[axis]] / 2
const lengthOf = ({ start, end }: Span) => end - start

function spanBefore(axis: Axis, screens: readonly Screen[]): Span {
  return {
    start: Math.min(...screens.map((screen) => screen[axis])),
    end: Math.max(...screens.map((screen) => screen[axis] + screen[sideOn[axis]])),
  }
}

function spanIn(places: Places, axis: Axis, screens: readonly Screen[]): Span {
  return {
    start: Math.min(...screens.map((screen) => places.get(screen)!)),
    end: Math.max(...screens.map((screen) => places.get(screen)! + screen.size[sideOn[axis]])),
  }
}

/** Calculates the new places of all screens on one axis. */
function placeOnAxis(
  axis: Axis,
  screens: readonly Screen[],
  gaps: Gaps,
  areNeighbours: AreNeighbours,
): Places {
  const places: Places = new Map()
  let { start } = spanBefore(axis, screens)
  for (const band of bandsOf(axis, screens, gaps.former)) {
    const inBand = placeInBand(axis, band, gaps.next, areNeighbours)
    const span = spanIn(inBand, axis, band)
    for (const [screen, place] of inBand) places.set(screen, start + place - span.start)
    start += lengthOf(span) + gaps.next
  }
  return places
}

/**
 * Divides the TVs into groups, such as the columns of a grid. The groups are placed one gap apart. Single TVs can be
 * further apart: in a grid of TVs with different sizes, each TV is in the middle of its cell.
 */
function bandsOf(axis: Axis, screens: readonly Screen[], gapCm: number): Screen[][] {
  const bands: Screen[][] = []
  const sorted = [...screens].sort((one, other) => one[axis] - other[axis])
  for (const [index, screen] of sorted.entries()) {
    const band = bands.at(-1)
    const space = band ? screen[axis] - spanBefore(axis, band).end : 0
    const isNeighbour = (one: Screen) =>
      sorted.slice(index).some((other) => {
        const isClose = distance(axis, one, other) < space + ALIGNED_WITHIN_CM
        return isClose && neighbourAxis(one, other) === axis
      })
    if (band && (space < gapCm - ALIGNED_WITHIN_CM || band.some(isNeighbour))) band.push(screen)
    else bands.push([screen])
  }
  return bands
}

/**
 * Places the TVs of one group: first the longest line of neighbours, then the other lines, aligned with the longest
 * one. The comments in this function describe the x axis. On the y axis, "left" means "above", and "above or below"
 * means "beside".
 */
function placeInBand(
  axis: Axis,
  band: readonly Screen[],
  gapCm: number,
  areNeighbours: AreNeighbours,
): Places {
  const inOrder = [...band].sort((one, other) => middleOf(one, axis) - middleOf(other, axis))
  const before = new Map(
    inOrder.map((screen, index) => [
      screen,
      inOrder.slice(0, index).filter((other) => areNeighbours(screen, other)),
    ]),
  )
  const distanceBefore = (screen: Screen) => screen[axis] - spanBefore(axis, before.get(screen)!).end
  /**
   * Whether `screen` stays aligned with another TV above or below it, instead of moving next to its own left neighbour.
   * This is the case if the other TV has a left neighbour too, and hangs closer to that neighbour.
   */
  const isAlignedAcross = (screen: Screen) =>
    inOrder.some(
      (other) =>
        neighbourAxis(screen, other) === crossOf[axis] &&
        before.get(other)!.length > 0 &&
        distanceBefore(other) < distanceBefore(screen) - ALIGNED_WITHIN_CM &&
        alignmentsOf(spanBefore(axis, [screen]), spanBefore(axis, [other])).length > 0,
    )
  const followers = inOrder.filter((screen) => before.get(screen)!.length > 0 && !isAlignedAcross(screen))
  /** Places TVs one gap to the right of their left neighbours, if all these neighbours have been placed. */
  const placeFollowers = (places: Places): Places => {
    for (const screen of followers) {
      const others = before.get(screen)!
      if (places.has(screen) || !others.every((other) => places.has(other))) continue
      places.set(screen, spanIn(places, axis, others).end + gapCm)
    }
    return places
  }
  const lines = inOrder
    .filter((screen) => !followers.includes(screen))
    .map((first) => [...placeFollowers(new Map([[first, 0]])).keys()])
    .sort((one, other) => lengthOf(spanBefore(axis, other)) - lengthOf(spanBefore(axis, one)))

  const places: Places = new Map()
  const besides = (line: readonly Screen[]) =>
    [...places.keys()].filter((other) => line.some((screen) => isNextTo(axis, band, screen, other)))
  const waiting = [...lines]
  while (waiting.length > 0) {
    const isReady = (line: Screen[]) =>
      besides(line).length > 0 && before.get(line[0]!)!.every((screen) => places.has(screen))
    const [line] = waiting.splice(Math.max(0, waiting.findIndex(isReady)), 1) as [Screen[]]
    const [first] = line as [Screen]
    const beside = besides(line)
    const linesBeside = lines.filter((other) => other.some((screen) => beside.includes(screen)))
    const wholeLines = linesBeside.flat().filter((screen) => places.has(screen))
    const groups = [beside, wholeLines, [...places.keys()]].filter((group) => group.length > 0)
    const length = spanIn(placeFollowers(new Map([[first, 0]])), axis, line).end
    const spans = groups.map((group) => ({ was: spanBefore(axis, group), now: spanIn(places, axis, group) }))
    const start = alignedStart(spanBefore(axis, line), length, spans)
    const neighbours = before.get(first)!.filter((screen) => places.has(screen))
    places.set(first, Math.max(start, spanIn(places, axis, neighbours).end + gapCm))
    placeFollowers(places)
  }
  return places
}

/**
 * Whether two TVs hang above each other (for the x axis) or beside each other (for the y axis), with no TV between
 * them.
 */
function isNextTo(axis: Axis, screens: readonly Screen[], one: Screen, other: Screen): boolean {
  const cross = crossOf[axis]
  const areInLine = (one: Screen, other: Screen) => neighbourAxis(one, other) === cross
  const isBefore = (one: Screen, other: Screen) => middleOf(one, cross) < middleOf(other, cross)
  const isBetween = (screen: Screen) =>
    areInLine(screen, one) && areInLine(screen, other) && isBefore(one, screen) === isBefore(screen, other)
  return (
    areInLine(one, other) &&
    !screens.some((screen) => screen !== one && screen !== other && isBetween(screen))
  )
}

/**
 * Returns the new start of a line of TVs. `groups` are TVs that have been placed already. The line stays aligned with
 * the first group with which it was aligned before. If it was aligned with that group in several ways, such as at the
 * start and in the middle, the other groups decide which of these alignments is kept.
 */
function alignedStart(line: Span, length: number, groups: readonly { was: Span; now: Span }[]): number {
  const aligned = groups.filter(({ was }) => alignmentsOf(line, was).length > 0)
  const [group = groups[0]] = aligned
  if (!group) return line.start
  const [first = [], ...others] = aligned.map(({ was }) => alignmentsOf(line, was))
  const alignment = first.find((one) => others.some((other) => other.includes(one))) ?? first[0]
  return alignment === undefined
    ? group.now.start + line.start - group.was.start
    : group.now.start + alignment * (lengthOf(group.now) - length)
}

/** How two spans are aligned. Contains 0.5 for the same middle, 0 for the same start, and 1 for the same end. */
const alignmentsOf = (one: Span, other: Span): number[] =>
  [0.5, 0, 1].filter((part) => {
    const spare = lengthOf(other) - lengthOf(one)
    return Math.abs(one.start - other.start - part * spare) < ALIGNED_WITHIN_CM
  })

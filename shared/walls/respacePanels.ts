import type { Wall, WallPanel } from '../bridge/settings'
import { ALIGNED_WITHIN_CM, crossOf, distance, middleOf, sideOn, type Axis } from './wallAxes'
import { SNAP_WITHIN_CM } from './snapPanel'
import { clampGapCm, panelRect, roundToMillimetre, type WallRect } from './wallGeometry'

/**
 * Moves a wall's TVs so that neighbours are `gap` centimetres apart, and keeps their arrangement: TVs that were aligned
 * stay aligned. If the gap stays the same, TVs that the user has placed further apart keep their distance.
 */
export function respacePanels(
  { panels, gapCm: formerGap }: Pick<Wall, 'panels' | 'gapCm'>,
  gap: number = formerGap,
): WallPanel[] {
  if (panels.length < 2) return [...panels]
  const gaps = { former: clampGapCm(formerGap), next: clampGapCm(gap) }
  const screens = panels.map(panelRect)
  const x = placeOnAxis('x', screens, gaps)
  const y = placeOnAxis('y', screens, gaps)
  return panels.map((panel, index) => ({
    ...panel,
    x: roundToMillimetre(x.get(screens[index]!)!),
    y: roundToMillimetre(y.get(screens[index]!)!),
  }))
}

/**
 * "x" for TVs that hang beside each other, "y" for TVs above each other, and null for TVs that hang diagonally. If two
 * TVs overlap, the axis counts on which their middles are further apart in relation to the TVs' sizes.
 */
function neighbourAxis(one: WallRect, other: WallRect): Axis | null {
  const [across, down] = [distance('x', one, other), distance('y', one, other)]
  if (across >= 0 && down >= 0) return null
  return across / (one.width + other.width) > down / (one.height + other.height) ? 'x' : 'y'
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
type Places = Map<WallRect, number>

const lengthOf = ({ start, end }: Span) => end - start

function formerSpan(axis: Axis, screens: readonly WallRect[]): Span {
  return {
    start: Math.min(...screens.map((screen) => screen[axis])),
    end: Math.max(...screens.map((screen) => screen[axis] + screen[sideOn[axis]])),
  }
}

function newSpan(axis: Axis, screens: readonly WallRect[], places: Places): Span {
  return {
    start: Math.min(...screens.map((screen) => places.get(screen)!)),
    end: Math.max(...screens.map((screen) => places.get(screen)! + screen[sideOn[axis]])),
  }
}

/** Calculates the new places of all screens on one axis. */
function placeOnAxis(axis: Axis, screens: readonly WallRect[], gaps: Gaps): Places {
  const places: Places = new Map()
  let { start } = formerSpan(axis, screens)
  for (const band of groupIntoBands(axis, screens, gaps.former)) {
    const inBand = placeInBand(axis, band, gaps)
    const span = newSpan(axis, band, inBand)
    for (const [screen, place] of inBand) places.set(screen, start + place - span.start)
    start += lengthOf(span) + gaps.next
  }
  return places
}

/**
 * Divides the TVs into bands, such as the columns of a grid. The bands are placed one gap apart. Single TVs can be
 * further apart: in a grid of TVs with different sizes, each TV is in the middle of its cell.
 */
function groupIntoBands(axis: Axis, screens: readonly WallRect[], gapCm: number): WallRect[][] {
  const bands: WallRect[][] = []
  const sorted = [...screens].sort((one, other) => one[axis] - other[axis])
  for (const [index, screen] of sorted.entries()) {
    const band = bands.at(-1)
    const space = band ? screen[axis] - formerSpan(axis, band).end : 0
    const isNeighbour = (one: WallRect) =>
      sorted.slice(index).some((other) => {
        const isClose = distance(axis, one, other) < space + ALIGNED_WITHIN_CM
        return isClose && neighbourAxis(one, other) === axis
      })
    if (band && (space < gapCm - ALIGNED_WITHIN_CM || band.some(isNeighbour))) band.push(screen)
    else bands.push([screen])
  }
  return bands
}

// Names and comments from here on describe the x axis. On the y axis, "left" means "above", and "above or below" means
// "beside".

/** The neighbours on the left of each TV. The TVs are in order from left to right. */
type LeftNeighbours = Map<WallRect, WallRect[]>

/** TVs that are placed one gap apart, from left to right. */
interface Line {
  first: WallRect
  screens: WallRect[]
  /** The length with the new gap. */
  length: number
  /** The TVs directly above or below the line. */
  across: WallRect[]
}

/**
 * Places the TVs of one band, such as a column of a grid: first the longest line of neighbours, then the other lines,
 * each aligned with the placed TVs above or below it as before. Only the distances between the returned places count,
 * because the caller moves the whole band.
 */
function placeInBand(axis: Axis, band: readonly WallRect[], gaps: Gaps): Places {
  const inOrder = [...band].sort((one, other) => middleOf(one, axis) - middleOf(other, axis))
  const leftNeighbours: LeftNeighbours = new Map(
    inOrder.map((screen, index) => [
      screen,
      inOrder.slice(0, index).filter((other) => neighbourAxis(screen, other) === axis),
    ]),
  )
  const followers = findFollowers(axis, leftNeighbours)
  const lines = inOrder
    .filter((screen) => !followers.has(screen))
    .map((first) => lineFrom(first, axis, band, followers, gaps))
    .sort((one, other) => lengthOf(formerSpan(axis, other.screens)) - lengthOf(formerSpan(axis, one.screens)))

  const places: Places = new Map()
  const isPlaced = (screen: WallRect) => places.has(screen)
  const isReady = ({ first, across }: Line) =>
    across.some(isPlaced) && leftNeighbours.get(first)!.every(isPlaced)
  const waiting = [...lines]
  while (waiting.length > 0) {
    const [line] = waiting.splice(Math.max(0, waiting.findIndex(isReady)), 1) as [Line]
    const start = alignedStart(axis, line, lines, places)
    const neighbours = leftNeighbours.get(line.first)!.filter(isPlaced)
    places.set(line.first, Math.max(start, newSpan(axis, neighbours, places).end + gaps.next))
    placeFollowers(axis, followers, gaps, places)
  }
  return places
}

/**
 * Returns the TVs that are placed one gap to the right of their left neighbours, with these neighbours. Leaves out a TV
 * that was aligned with a TV above or below it, if that other TV hangs closer to its left neighbours. The two TVs stay
 * aligned, so the one that is left out may get a larger gap on its left.
 */
function findFollowers(axis: Axis, leftNeighbours: LeftNeighbours): LeftNeighbours {
  const all = [...leftNeighbours].filter(([, neighbours]) => neighbours.length > 0)
  const isAlignedAcross = (screen: WallRect, neighbours: WallRect[]) =>
    all.some(
      ([other, othersNeighbours]) =>
        neighbourAxis(screen, other) === crossOf[axis] &&
        formerDistance(axis, other, othersNeighbours) <
          formerDistance(axis, screen, neighbours) - ALIGNED_WITHIN_CM &&
        alignmentsOf(formerSpan(axis, [screen]), formerSpan(axis, [other])).length > 0,
    )
  return new Map(all.filter(([screen, neighbours]) => !isAlignedAcross(screen, neighbours)))
}

/** How far a TV was from its neighbours on the left (on the y axis: above) before the gap changed. */
const formerDistance = (axis: Axis, screen: WallRect, neighbours: readonly WallRect[]): number =>
  screen[axis] - formerSpan(axis, neighbours).end

/**
 * Adds to `places` each follower whose left neighbours are all there. It is placed one gap to the right of them, or at
 * the distance that the user has chosen.
 */
function placeFollowers(axis: Axis, followers: LeftNeighbours, gaps: Gaps, places: Places): void {
  for (const [screen, neighbours] of followers) {
    if (places.has(screen) || !neighbours.every((other) => places.has(other))) continue
    const distance = formerDistance(axis, screen, neighbours)
    // A dragged TV snaps to the gap, so the user can only have chosen a distance that is clearly larger.
    const isKept = gaps.next === gaps.former && distance > gaps.next + SNAP_WITHIN_CM
    places.set(screen, newSpan(axis, neighbours, places).end + (isKept ? distance : gaps.next))
  }
}

/**
 * Returns the line that begins with the TV `first`: this TV, and the followers that are placed after it. `first` must
 * not be a follower itself, because it would then belong to the line of its left neighbours.
 */
function lineFrom(
  first: WallRect,
  axis: Axis,
  band: readonly WallRect[],
  followers: LeftNeighbours,
  gaps: Gaps,
): Line {
  const places: Places = new Map([[first, 0]])
  placeFollowers(axis, followers, gaps, places)
  const screens = [...places.keys()]
  return {
    first,
    screens,
    length: newSpan(axis, screens, places).end,
    across: band.filter((other) => screens.some((screen) => isNextAcross(axis, band, screen, other))),
  }
}

/** Whether one TV hangs above the other, with no TV between them. */
function isNextAcross(axis: Axis, screens: readonly WallRect[], one: WallRect, other: WallRect): boolean {
  const cross = crossOf[axis]
  const areAcross = (one: WallRect, other: WallRect) => neighbourAxis(one, other) === cross
  const isBefore = (one: WallRect, other: WallRect) => middleOf(one, cross) < middleOf(other, cross)
  const isBetween = (screen: WallRect) =>
    areAcross(screen, one) && areAcross(screen, other) && isBefore(one, screen) === isBefore(screen, other)
  return (
    areAcross(one, other) &&
    !screens.some((screen) => screen !== one && screen !== other && isBetween(screen))
  )
}

/**
 * Returns the new start of a line. The line keeps its alignment (same start, middle or end) with the TVs directly above
 * or below it. If it had none, it keeps its alignment with the whole lines of these TVs, or else with all placed TVs.
 * If it was aligned with a group in several ways, for example because both had the same length, it keeps an alignment
 * that it also had with another of these groups.
 */
function alignedStart(axis: Axis, line: Line, lines: readonly Line[], places: Places): number {
  const across = line.across.filter((screen) => places.has(screen))
  const linesAcross = lines.filter(({ screens }) => screens.some((screen) => across.includes(screen)))
  const inLinesAcross = linesAcross.flatMap(({ screens }) => screens).filter((screen) => places.has(screen))
  const former = formerSpan(axis, line.screens)
  const groups = [across, inLinesAcross, [...places.keys()]]
    .filter((group) => group.length > 0)
    .map((group) => {
      const was = formerSpan(axis, group)
      return { was, now: newSpan(axis, group, places), alignments: alignmentsOf(former, was) }
    })
  const [nearest] = groups
  if (!nearest) return former.start
  const [group, ...others] = groups.filter(({ alignments }) => alignments.length > 0)
  if (!group) return nearest.now.start + former.start - nearest.was.start
  const isShared = (one: number) => others.some(({ alignments }) => alignments.includes(one))
  const alignment = group.alignments.find(isShared) ?? group.alignments[0]!
  return group.now.start + alignment * (lengthOf(group.now) - line.length)
}

/** How two spans are aligned. Contains 0.5 for the same middle, 0 for the same start, and 1 for the same end. */
const alignmentsOf = (one: Span, other: Span): number[] =>
  [0.5, 0, 1].filter((part) => {
    const spare = lengthOf(other) - lengthOf(one)
    return Math.abs(one.start - other.start - part * spare) < ALIGNED_WITHIN_CM
  })

import type { SimulatedTv } from '../tv/simulatedTv'

/** The position and size of a TV's screen in the room, in centimetres. */
export interface ScreenPosition {
  x: number
  y: number
  width: number
  height: number
}

/** A wall as the user has arranged it, in the form in which the application sent it to the account. */
export type ArrangedWall = Record<string, unknown>

/** The distance between the screens of two TVs whose frames touch. */
const GAP_CM = 5
/**
 * If the user has arranged some TVs on a wall, all other TVs hang in a row to the right of the wall. This is the
 * distance between the wall and the first of these TVs, and between each of them and the next.
 */
const APART_CM = 45
const DIAGONAL = Math.hypot(16, 9)

function screenSizeCm(inches: number, hangs: 'landscape' | 'portrait') {
  const [long, short] = [16, 9].map((side) => (inches * 2.54 * side) / DIAGONAL) as [number, number]
  return hangs === 'portrait' ? { width: short, height: long } : { width: long, height: short }
}

/** The size of a TV's screen in inches, read from the model name. 55 if the model name contains no size. */
const inchesOf = ({ behaviour }: SimulatedTv) =>
  Number(/\d{2}/.exec(behaviour.device.modelName ?? '')?.[0] ?? 55)

/**
 * The position of each TV on the page of the simulated home. TVs on the user's wall hang as in the arrangement, and all
 * others in a row beside them.
 */
export function positionTvs(tvs: readonly SimulatedTv[], wall?: ArrangedWall): ScreenPosition[] {
  const panels = Array.isArray(wall?.panels) ? (wall.panels as Record<string, unknown>[]) : []
  const places = tvs.map((tv): ScreenPosition | null => {
    const panel = panels.find(({ tvKey }) => [tv.id, tv.ip, `manual:${tv.ip}`].includes(String(tvKey)))
    if (!panel) return null
    const size = screenSizeCm(Number(panel.sizeInches) || inchesOf(tv), tv.behaviour.hangs)
    return { x: Number(panel.x) || 0, y: Number(panel.y) || 0, ...size }
  })
  const onWall = places.filter((place) => place !== null)
  const middle =
    onWall.length > 0
      ? (Math.min(...onWall.map(({ y }) => y)) + Math.max(...onWall.map(({ y, height }) => y + height))) / 2
      : 0
  let right = onWall.length > 0 ? Math.max(...onWall.map(({ x, width }) => x + width)) + APART_CM : 0
  return places.map((place, index) => {
    if (place) return place
    const size = screenSizeCm(inchesOf(tvs[index]!), tvs[index]!.behaviour.hangs)
    const x = right
    right += size.width + (onWall.length > 0 ? APART_CM : GAP_CM)
    return { x, y: middle - size.height / 2, ...size }
  })
}

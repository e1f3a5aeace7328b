import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { AiExample } from '../aiArtApi'

/** The sample picture of a style: a painted dog or garden. If the server has several, the last one counts. */
export function styleSampleUrl(
  examples: readonly AiExample[],
  style: string,
  mode: PaintingMode,
): string | null {
  if (mode === 'photo') {
    const dog = examples.findLast(
      ({ kind, subject, style: own }) => kind === 'photo' && subject === 'dog' && own === style,
    )
    return dog?.thumbUrl ?? null
  }
  const cover = examples.findLast(
    ({ kind, scene, orientation, style: own }) =>
      kind === 'text' && scene === 'garden' && orientation === 'landscape' && own === style,
  )
  return cover?.detailUrl || cover?.thumbUrl || null
}

/** An example painting in the chosen style. It is shown blurred while a described idea is painted. */
export const pendingPlaceholderUrl = (
  examples: readonly AiExample[],
  style: string,
  orientation: Orientation,
): string | null =>
  examples.find((one) => one.kind === 'text' && one.style === style && one.orientation === orientation)
    ?.thumbUrl ?? null

/**
 * Up to three example paintings that show users what they can describe. All of them have different scenes and styles.
 */
export function pickIdeaExamples(examples: readonly AiExample[]): AiExample[] {
  const picked: AiExample[] = []
  for (const example of examples) {
    const { kind, orientation, scene, style } = example
    if (kind !== 'text' || orientation !== 'landscape') continue
    if (picked.some((other) => other.scene === scene || other.style === style)) continue
    picked.push(example)
    if (picked.length === 3) break
  }
  return picked
}

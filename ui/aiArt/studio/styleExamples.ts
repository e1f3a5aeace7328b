import type { PaintingMode } from '../../../shared/bridge/aiArt'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { AiExample } from '../aiArtApi'

const isDog = ({ kind, subject }: AiExample) => kind === 'photo' && subject === 'dog'

/** The sample picture of a style. If the server has sent several, this is the last one in the server's list. */
export function styleSampleUrl(
  examples: readonly AiExample[],
  style: string,
  mode: PaintingMode,
): string | null {
  if (mode === 'photo') {
    return examples.findLast((one) => isDog(one) && one.style === style)?.thumbUrl ?? null
  }
  const cover = examples.findLast(
    ({ kind, scene, orientation, style: own }) =>
      kind === 'text' && scene === 'garden' && orientation === 'landscape' && own === style,
  )
  return cover?.detailUrl || cover?.thumbUrl || null
}

/**
 * The sample picture of a style in the recap dialog. For a painting of a photo, this is the first sample of the style
 * in the server's list, otherwise the last one.
 */
export const recapSampleUrl = (
  examples: readonly AiExample[],
  style: string,
  mode: PaintingMode,
): string | null =>
  mode === 'photo'
    ? (examples.find((one) => isDog(one) && one.style === style)?.thumbUrl ?? null)
    : styleSampleUrl(examples, style, mode)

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

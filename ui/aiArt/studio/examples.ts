import type { PaintingMode } from '../../../shared/bridge/paintings'
import type { Orientation } from '../../../shared/bridge/pictures'
import type { AiExample } from '../aiArtApi'

const isDog = ({ kind, subject }: AiExample) => kind === 'photo' && subject === 'dog'

/** How a style looks. Several examples may fit: the server puts the better ones last. */
export function coverOf(examples: readonly AiExample[], style: string, mode: PaintingMode): string | null {
  if (mode === 'photo') {
    return examples.findLast((one) => isDog(one) && one.style === style)?.thumbUrl ?? null
  }
  const cover = examples.findLast(
    ({ kind, scene, orientation, style: own }) =>
      kind === 'text' && scene === 'garden' && orientation === 'landscape' && own === style,
  )
  return cover?.detailUrl || cover?.thumbUrl || null
}

/** What a photo becomes in a style, beside the user's own in the question before painting. */
export const outcomeOf = (
  examples: readonly AiExample[],
  style: string,
  mode: PaintingMode,
): string | null =>
  mode === 'photo'
    ? (examples.find((one) => isDog(one) && one.style === style)?.thumbUrl ?? null)
    : coverOf(examples, style, mode)

/** Stands in for a painting of which there are only words. */
export const standInOf = (
  examples: readonly AiExample[],
  style: string,
  orientation: Orientation,
): string | null =>
  examples.find((one) => one.kind === 'text' && one.style === style && one.orientation === orientation)
    ?.thumbUrl ?? null

/** A few scenes, each in a style of its own. */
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

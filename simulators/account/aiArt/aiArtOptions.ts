/*
 * Describes what the AI painting feature offers and turns it into the answer that the application
 * reads. The styles and examples are constants, and aiArtOptions only adds addresses under the
 * given origin. The routes use the same lists to check orders and to paint an example when its
 * address is requested, so a motif or style must be known here before its address works.
 */
import type { JsonObject } from '../accountState'

interface Style {
  id: string
  label: string
  group: 'style' | 'artist'
}

/**
 * An order names a style by its id, and the finished painting keeps the label. The ids also become
 * parts of the example addresses, which are split at dots, so an id must not contain a dot.
 */
export const styles: readonly Style[] = [
  { id: 'impressionist', label: 'Impressionist', group: 'style' },
  { id: 'oil', label: 'Oil painting', group: 'style' },
  { id: 'watercolor', label: 'Watercolor', group: 'style' },
  { id: 'woodblock', label: 'Woodblock print', group: 'style' },
  { id: 'poster', label: 'Travel poster', group: 'style' },
  { id: 'charcoal', label: 'Charcoal', group: 'style' },
  { id: 'monet', label: 'Claude Monet', group: 'artist' },
  { id: 'van-gogh', label: 'Vincent van Gogh', group: 'artist' },
  { id: 'rembrandt', label: 'Rembrandt', group: 'artist' },
  { id: 'hokusai', label: 'Katsushika Hokusai', group: 'artist' },
]

/**
 * The descriptions from which the examples of the kind "text" are painted. The keys are the motifs of these examples.
 */
export const exampleDescriptions: Record<string, string> = {
  garden: 'A garden in bloom',
  harbor: 'A quiet harbor at dusk with boats',
  hills: 'Mist over the hills at sunrise',
}

/**
 * For the kind "text", the motif must be a key of exampleDescriptions. For "photo", the route only
 * knows the motif "dog".
 */
interface Example {
  kind: 'photo' | 'text'
  motif: string
  style: string
  orientation: 'landscape' | 'portrait'
}

/**
 * The first three examples have different motifs and styles, because the application shows three such examples as
 * ideas.
 */
const examples: Example[] = [
  { kind: 'text', motif: 'harbor', style: 'impressionist', orientation: 'landscape' },
  { kind: 'text', motif: 'garden', style: 'van-gogh', orientation: 'landscape' },
  { kind: 'text', motif: 'hills', style: 'woodblock', orientation: 'landscape' },
  ...styles.flatMap(({ id: style }): Example[] => [
    { kind: 'photo', motif: 'dog', style, orientation: 'landscape' },
    { kind: 'text', motif: 'garden', style, orientation: 'landscape' },
    { kind: 'text', motif: 'garden', style, orientation: 'portrait' },
  ]),
]

/** The styles and example paintings that the application offers. */
export function aiArtOptions(origin: string): JsonObject {
  return {
    styles: styles.map((style) => ({
      ...style,
      imageUrl: style.group === 'artist' ? `${origin}/photo-portrait-${style.id}?w=64&h=64&fit=crop` : null,
    })),
    examples: examples.map(({ kind, motif, style, orientation }, index) => {
      // Dots separate the parts because ids such as "van-gogh" contain hyphens. The first example
      // gets "harbor.impressionist.landscape.480.jpg" as its small picture.
      const picture = `${origin}/ai-art/examples/${[motif, style, orientation].join('.')}`
      // The index keeps the keys unique: a garden in the style "van-gogh" appears at the indexes
      // 1, 25 and 26.
      return {
        key: `${index}-${motif}-${style}`,
        kind,
        subject: kind === 'photo' ? motif : null,
        scene: kind === 'text' ? motif : null,
        style,
        orientation,
        thumbUrl: `${picture}.480.jpg`,
        detailUrl: `${picture}.960.jpg`,
      }
    }),
  }
}

import type { Scene } from '../../shared/bridge/scenesAndWalls'

type Look = Pick<Scene, 'emoji' | 'color'>

const LONGEST_EMOJI = 16

/**
 * Returns a scene's new emoji and colour. If a value is undefined, the value in `before` is kept. An invalid value
 * becomes null, and the window then chooses an emoji or colour that depends on the scene's name.
 */
export function emojiAndColorAfterEdit({ emoji, color }: Partial<Look>, before?: Look): Look {
  return {
    emoji:
      emoji === undefined ? (before?.emoji ?? null) : stringOrNull(emoji)?.slice(0, LONGEST_EMOJI) || null,
    color:
      color === undefined
        ? (before?.color ?? null)
        : (/^#[\da-f]{3,8}$/i.exec(stringOrNull(color) ?? '')?.[0] ?? null),
  }
}

const stringOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

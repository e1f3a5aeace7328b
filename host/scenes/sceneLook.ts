import type { Scene } from '../../shared/bridge/scenesAndWalls'

type Look = Pick<Scene, 'emoji' | 'color'>

const LONGEST_EMOJI = 16

/**
 * A scene's emoji and colour. Undefined values stay as they were, invalid ones become null: the window then chooses by
 * the scene's name.
 */
export function lookOf({ emoji, color }: Partial<Look>, before?: Look): Look {
  return {
    emoji: emoji === undefined ? (before?.emoji ?? null) : textOr(emoji)?.slice(0, LONGEST_EMOJI) || null,
    color:
      color === undefined
        ? (before?.color ?? null)
        : (/^#[\da-f]{3,8}$/i.exec(textOr(color) ?? '')?.[0] ?? null),
  }
}

const textOr = (value: unknown) => (typeof value === 'string' ? value : null)

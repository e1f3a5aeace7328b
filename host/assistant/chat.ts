import type { TvKey } from '../../shared/tvKeys'

/** What Orvella remembers of a chat in an AI app from one tool call to the next. */
export class Chat {
  /**
   * The key of the chat's TV. Null after disconnect_tv. Undefined before connect_tv: the tools then use the window's
   * connected TV. The adapter remembers it too, because Orvella may restart during the chat.
   */
  tvKey: TvKey | null | undefined
  /**
   * The version of each listed piece, by TV and content id. It is needed because TVs reuse the ids of deleted pieces.
   */
  readonly listedVersions = new Map<string, string | null>()
}

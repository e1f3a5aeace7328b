import type { TvRecord } from '../../shared/bridge/tv'

/** What an AI app's chat has chosen and read, on which its next calls build. */
export class Chat {
  /** The TV that its tools work on: null after disconnect_tv. Before connect_tv, it is the window's connected TV. */
  tv: TvRecord | null | undefined
  /** By TV and content id: the date that tells a listed piece from a later one with the same id. */
  readonly listedVersions = new Map<string, string | null>()
}

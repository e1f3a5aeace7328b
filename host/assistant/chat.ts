import { isObject, stringOrNull, type JsonObject } from '../../shared/jsonObject'
import type { TvRecord } from '../../shared/bridge/tv'
import { SerialQueue } from '../../shared/serialQueue'
import { tvKeyOf, type TvKey } from '../../shared/tvKeys'

/** What a chat's adapter remembers about the chat, because Orvella forgets this when it quits. */
export interface ChatMemory {
  tvKey?: TvKey | null
  windowTvKey?: TvKey | null
  tvUsedAt?: number
  pieceVersions?: Record<string, string | null>
}

/** What Orvella remembers of a chat in an AI app from one tool call to the next. */
export class Chat {
  /** The key of the TV that connect_tv has chosen. Null after disconnect_tv. Undefined before connect_tv. */
  tvKey: TvKey | null | undefined
  /**
   * The key of the TV that the tools use before connect_tv: the window's connected TV when the assistant last asked
   * which TV is connected. The chat keeps this TV while the user looks at other TVs in the window.
   */
  windowTvKey: TvKey | null = null
  /** When a tool last chose or used the chat's TV, in milliseconds since 1970. */
  tvUsedAt = Date.now()
  /**
   * Lets tools read and change the chat's TV only one after another. AI apps may send several calls at once, for
   * example connect_tv and send_art_to_tv. The second call must then wait until the first one has found its TV.
   */
  readonly tvKeyQueue = new SerialQueue()
  /**
   * The date under which the TV lists each piece that the assistant knows, by TV and content id. Null if the date isn't
   * known. TVs reuse the ids of deleted pieces, so the id alone may belong to another piece by now.
   */
  private readonly pieceVersions = new Map<string, string | null>()

  /**
   * The ids of automations that delete all photos on a TV, and about which the assistant was warned. Each warning
   * allows it to run the automation once.
   */
  readonly warnedOf = new Set<string>()

  /**
   * Takes what the chat's adapter remembers from Orvella's last answer, because Orvella may have restarted during the
   * chat.
   */
  constructor({ tvKey, windowTvKey, tvUsedAt, pieceVersions }: JsonObject = {}) {
    if (tvKey === null || typeof tvKey === 'string') this.tvKey = tvKey
    this.windowTvKey = stringOrNull(windowTvKey)
    if (typeof tvUsedAt === 'number') this.tvUsedAt = tvUsedAt
    for (const [piece, version] of Object.entries(isObject(pieceVersions) ? pieceVersions : {})) {
      this.pieceVersions.set(piece, stringOrNull(version))
    }
  }

  /** Call this with the TV that connect_tv has chosen, or with null if the chat shall have no TV. */
  chooseTv(tvKey: TvKey | null): void {
    this.tvKey = tvKey
    this.tvUsedAt = Date.now()
  }

  rememberPieceVersion(tv: TvRecord, contentId: string, version: string | null = null): void {
    this.pieceVersions.set(pieceKey(tv, contentId), version)
  }

  pieceVersionOf(tv: TvRecord, contentId: string): string | null {
    return this.pieceVersions.get(pieceKey(tv, contentId)) ?? null
  }

  get memory(): ChatMemory {
    const { tvKey, windowTvKey, tvUsedAt, pieceVersions } = this
    return { tvKey, windowTvKey, tvUsedAt, pieceVersions: Object.fromEntries(pieceVersions) }
  }
}

const pieceKey = (tv: TvRecord, contentId: string) => `${tvKeyOf(tv)} ${contentId}`

import type { AnyHandlerName, HandlerAnswer, HandlerArguments } from '../../../shared/bridge'
import type { JsonObject } from '../../../shared/jsonObject'
import type { Artwork } from '../../../shared/artwork'
import type { TvRecord } from '../../../shared/bridge/tv'
import type { TvFiles } from '../../images/tvFiles'
import type { PieceActions } from '../../sending/pieceActions'
import type { AppSettingsService } from '../../storage/appSettingsService'
import type { ArtChoices } from '../../tv/art/artChoices'
import type { TvConnections } from '../../tv/tvConnections'
import type { AssistantTv } from '../assistantTv'
import type { MakeThumbnail, Thumbnail } from '../previewThumbnails'
import type { ArtCatalogueClient } from './artCatalogueClient'
import type { KnownArtworks } from './knownArtworks'

/** Calls one of the host's request handlers, as the window does. */
export type Invoke = <N extends AnyHandlerName>(
  name: N,
  ...args: HandlerArguments<N>
) => Promise<HandlerAnswer<N>>

/** What the tools need. The host's request handlers and the window's store do most of the work for them. */
export interface ToolContext {
  invoke: Invoke
  /** Asks the main window's store. If this fails, throws a `ToolError` with a message for the assistant. */
  askWindow<Answer = JsonObject>(op: string, args?: JsonObject): Promise<Answer>
  tv: AssistantTv
  tvConnections: Pick<
    TvConnections,
    'reach' | 'isConnected' | 'hasRefused' | 'keyOf' | 'to' | 'savedRecordOrGiven'
  >
  settings: Pick<AppSettingsService, 'usualOrientation'>
  artChoices: Pick<ArtChoices, 'begin'>
  pieceActions: Pick<PieceActions, 'showAndCancelEarlierChoices'>
  account: ArtCatalogueClient
  known: KnownArtworks
  makeThumbnail: MakeThumbnail
  tvFiles: Pick<TvFiles, 'make'>
  /**
   * Makes the file for a TV from a picture of the user's collections, with its mat. The caller must delete the file.
   */
  makeForTv(artwork: Artwork, tv: TvRecord): Promise<string>
  /** The developers' website and mail address, which museums ask for with each request for a picture. */
  contact?: string
  imageTempDir?: string
}

export type Previews = (Thumbnail | null)[]

/** Limits a number from an assistant to 1..`max`. Returns `fallback` if it is missing, 0 or invalid. */
export const clampCount = (value: unknown, max: number, fallback: number): number =>
  Math.min(Math.max(Math.floor(Number(value)) || fallback, 1), max)

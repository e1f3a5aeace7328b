import type { AnyHandlerName, HandlerAnswer, HandlerArguments } from '../../../shared/bridge'
import type { JsonObject } from '../../../shared/jsonObject'
import type { TvConnections } from '../../tv/tvConnections'
import type { AssistantTv } from '../assistantTv'
import type { MakeThumbnail, Thumbnail } from '../thumbnails'
import type { AccountReads } from './accountReads'
import type { KnownArtworks } from './knownArtworks'

/** Runs what answers the window's own request of that name. */
export type Invoke = <N extends AnyHandlerName>(
  name: N,
  ...args: HandlerArguments<N>
) => Promise<HandlerAnswer<N>>

/** What tools work with. They do no work on TVs, pictures or collections themselves. */
export interface ToolContext {
  invoke: Invoke
  /** Asks the main window's store; fails with a text for the assistant. */
  askWindow<Answer = JsonObject>(op: string, args?: JsonObject): Promise<Answer>
  tv: AssistantTv
  tvConnections: Pick<TvConnections, 'reach' | 'isConnected' | 'hasRefused' | 'keyOf'>
  account: AccountReads
  known: KnownArtworks
  makeThumbnail: MakeThumbnail
  /** For pictures that come as data. */
  imageTempDir?: string
}

export type Previews = (Thumbnail | null)[]

/** A limit as an assistant writes it, which may be anything. */
export const limited = (given: unknown, most: number, usual: number): number =>
  Math.min(Math.max(Math.floor(Number(given)) || usual, 1), most)

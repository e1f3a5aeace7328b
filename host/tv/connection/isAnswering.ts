import type { TvConnection } from './tvConnection'

/**
 * Sends the TV a request to check whether it answers. A TV that has lost power still looks connected for some seconds.
 */
export const isAnswering = async (connection: Pick<TvConnection, 'art' | 'isConnected'>): Promise<boolean> =>
  Boolean(await connection.art.getCurrentArt().catch(() => connection.isConnected()))

import type { SimpleTvConnection } from './simpleTvConnection'

/**
 * Sends the TV a request to check whether it answers. A TV that has lost power still looks connected for some seconds.
 */
export const isAnswering = async (
  connection: Pick<SimpleTvConnection, 'getCurrentArt' | 'isConnected'>,
): Promise<boolean> => Boolean(await connection.getCurrentArt().catch(() => connection.isConnected()))

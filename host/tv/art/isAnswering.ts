import type { SimpleTvConnection } from '../link/simpleTvConnection'

/** Asks the TV a question, because a TV that has lost power still looks connected for some seconds. */
export const isAnswering = async (
  connection: Pick<SimpleTvConnection, 'getCurrentArt' | 'isConnected'>,
): Promise<boolean> => Boolean(await connection.getCurrentArt().catch(() => connection.isConnected()))

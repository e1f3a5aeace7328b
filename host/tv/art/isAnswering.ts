import type { SimpleTvConnection } from '../link/simpleTvConnection'

/** A TV that has lost its power still looks connected for some seconds. A refusal is an answer, too. */
export const isAnswering = async (
  connection: Pick<SimpleTvConnection, 'getCurrentArt' | 'isConnected'>,
): Promise<boolean> => Boolean(await connection.getCurrentArt().catch(() => connection.isConnected()))

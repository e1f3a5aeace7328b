import { setTimeout } from 'node:timers/promises'
import type { SimpleTvConnection } from './simpleTvConnection'

/** While the TV asks its viewer for the approval. Ends early when the connection is lost. */
export async function waitForScheduledTvAuthorization(
  connection: Pick<SimpleTvConnection, 'connectionState'>,
  timeoutMs = 30_000,
  pollIntervalMs = 250,
): Promise<boolean> {
  const end = Date.now() + timeoutMs
  while (Date.now() < end && !['authorized', 'disconnected', 'error'].includes(connection.connectionState)) {
    await setTimeout(pollIntervalMs)
  }
  return connection.connectionState === 'authorized'
}

import { fetchFromAccountServer } from '../account/fetchFromAccountServer'
import type { Host } from '../host'
import type { Handlers } from './registry'

/**
 * How long the host waits for a painting. The window's time limit is shorter, so the window always stops waiting first.
 */
const timeoutMs = 300_000

export const aiArtHandlers = ({ configuration }: Host): Handlers => ({
  'aiArt.order': async (_context, order, authorization) => {
    const url = `${configuration.accountServer}/api/ai-art/generate`
    const sent = { method: 'POST', authorization, body: order }
    const { status, text } = await fetchFromAccountServer(url, sent, timeoutMs)
    return { status, text }
  },
})

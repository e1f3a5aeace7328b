import { askAccountServer } from '../account/askAccountServer'
import type { Host } from '../host'
import type { Handlers } from './registry'

/** Longer than the window's own time limit for a painting, so that the window's limit decides. */
const timeoutMs = 300_000

export const aiArtHandlers = ({ configuration }: Host): Handlers => ({
  'aiArt.order': async (_context, order, authorization) => {
    const url = `${configuration.accountServer}/api/ai-art/generate`
    const sent = { method: 'POST', authorization, body: order }
    const { status, text } = await askAccountServer(url, sent, timeoutMs)
    return { status, text }
  },
})

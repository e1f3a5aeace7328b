import type { Host } from '../host'
import type { Handlers } from './registry'

export const assistantHandlers = ({ assistantWindowRequests }: Host): Handlers => ({
  'assistant.respond': (_context, id, payload) => assistantWindowRequests.answer(id, payload),
})

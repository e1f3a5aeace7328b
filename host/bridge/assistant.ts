import type { Host } from '../host'
import type { Handlers } from './registry'

export const assistantHandlers = (
  host: Pick<Host, 'assistant' | 'assistantWindowRequests' | 'configuration' | 'desktop'>,
): Handlers => {
  const { assistant, assistantWindowRequests } = host
  return {
    'assistant.getStatus': () => assistant.getAssistantStatus(host),
    'assistant.setEnabled': (_context, enabled) => {
      assistant.assistantControlServer?.setEnabled(enabled)
      return assistant.getAssistantStatus(host)
    },
    'assistant.installClaudeDesktop': () => assistant.installClaudeDesktop(host),
    'assistant.respond': (_context, id, payload) => assistantWindowRequests.answer(id, payload),
  }
}

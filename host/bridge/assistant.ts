import type { Host } from '../host'
import type { Handlers } from './registry'

export const assistantHandlers = (
  host: Pick<Host, 'assistant' | 'mainWindowRequests' | 'configuration' | 'desktop'>,
): Handlers => {
  const { assistant, mainWindowRequests } = host
  return {
    'assistant.getStatus': () => assistant.getAssistantStatus(host),
    'assistant.setEnabled': (_context, enabled) => {
      assistant.assistantControlServer?.setEnabled(enabled)
      return assistant.getAssistantStatus(host)
    },
    'assistant.installClaudeDesktop': () => assistant.openClaudeDesktopExtension(host),
    'assistant.respond': (_context, id, payload) => mainWindowRequests.receiveAnswer(id, payload),
  }
}

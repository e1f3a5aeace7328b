import { startWebServer, type WebServer } from '../web/webServer'

/** The limits of the real chat: characters in a section's text, and blocks in a message. */
const LONGEST_SECTION = 3000
const MOST_BLOCKS = 50

interface Text {
  text?: string
}

interface Block {
  type?: string
  text?: Text
  fields?: Text[]
}

export interface TeamChatServer extends WebServer {
  /** The address to which the application sends messages. It contains a secret, and no other sign-in is needed. */
  readonly webhook: string
  /** The accepted messages. The oldest comes first. */
  readonly messages: { blocks: Block[] }[]
}

/** Simulates the incoming webhook of a team chat. Like the real one, it rejects messages that are empty or too long. */
export async function startTeamChatServer(): Promise<TeamChatServer> {
  const messages: TeamChatServer['messages'] = []
  const path = '/services/T00SIMULATE/B00SIMULATE/simulatedwebhooktoken000'
  const server = await startWebServer(({ method, path: asked, json }) => {
    if (method !== 'POST' || asked !== path) return { status: 404, body: 'no_service' }
    const { blocks } = (json ?? {}) as { blocks?: Block[] }
    if (!Array.isArray(blocks) || blocks.length === 0) return { status: 400, body: 'invalid_payload' }
    if (blocks.length > MOST_BLOCKS || blocks.some(isTooLong)) return { status: 400, body: 'invalid_blocks' }
    messages.push({ blocks })
    return { body: 'ok' }
  })
  return { ...server, messages, webhook: server.origin + path }
}

const isTooLong = ({ type, text, fields = [] }: Block): boolean =>
  type === 'section' &&
  ((text?.text ?? '').length > LONGEST_SECTION || fields.some((field) => (field.text ?? '').length > 2000))

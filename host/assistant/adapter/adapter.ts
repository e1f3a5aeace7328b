import { isObject, stringOrNull, type JsonObject } from '../../../shared/jsonObject'
import { messageOf } from '../../../shared/messageOf'
import { catalogueOfThisVersion, type AssistantCatalogue } from '../toolCatalogue'
import { callApplication, keepConnectedToApplication } from './runningApplication'
import { addChatGptIfItStartedAdapter } from './clientName'
import { toMcpToolResult } from './toolResult'

const SERVER_INFO = { name: 'orvella', title: 'Orvella', version: '1.0.0' }
const DEFAULT_PROTOCOL_VERSION = '2025-06-18'

/**
 * The longest time that the start of a chat waits for the running application's list of tools. Usually, the answer
 * comes within milliseconds.
 */
const DESCRIBE_TIMEOUT_MS = 1000

const PREVIEW_EXTENSION = 'io.modelcontextprotocol/ui'

class RpcError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message)
  }
}

/** Identifies a version of the list of tools. When this text changes, the AI app has to read the list again. */
const catalogKey = ({ tools, preview }: AssistantCatalogue) => JSON.stringify([tools, preview.resource.uri])

/**
 * Answers the requests of an AI app. The running application carries out the tools. It also provides the list of tools,
 * because this program may come from an older version of Orvella.
 */
export class Adapter {
  private readonly own = catalogueOfThisVersion()
  private catalogue = this.own
  /** The `catalogKey` of the list of tools that the AI app has read. Null until it has read one. */
  private listedKey: string | null = null
  private showsInlinePreview = false
  private clientName: Promise<string | null> = Promise.resolve(null)
  private hasPresence = false

  constructor(
    /** Sends one message to the AI app, as one line. */
    private readonly write: (message: object) => void,
    private readonly log: (...parts: unknown[]) => void,
  ) {}

  receive(line: string): void {
    let message: unknown
    try {
      message = JSON.parse(line)
    } catch {
      return this.write({ id: null, error: { code: -32700, message: 'Parse error' } })
    }
    // Only requests get a reply. Notifications have no id, and replies from the AI app have no method.
    if (!isObject(message) || message.id === undefined || typeof message.method !== 'string') return
    void this.answer(message.id, message.method, isObject(message.params) ? message.params : {})
  }

  private async answer(id: unknown, method: string, params: JsonObject): Promise<void> {
    try {
      this.write({ id, result: await this.handle(method, params) })
    } catch (error) {
      const code = error instanceof RpcError ? error.code : -32603
      this.write({ id, error: { code, message: messageOf(error) } })
    }
  }

  private async handle(method: string, params: JsonObject): Promise<unknown> {
    switch (method) {
      case 'initialize':
        return this.initialize(params)
      case 'ping':
        return {}
      case 'tools/list':
        this.listedKey = catalogKey(this.catalogue)
        return { tools: this.catalogue.tools }
      case 'resources/list':
        return { resources: [this.catalogue.preview.resource] }
      case 'resources/read':
        return { contents: [this.readPage(params.uri)] }
      case 'tools/call':
        return this.callTool(params)
      default:
        throw new RpcError(-32601, `Method not found: ${method}`)
    }
  }

  private async initialize({ capabilities, clientInfo, protocolVersion }: JsonObject): Promise<unknown> {
    const extensions = isObject(capabilities) ? capabilities.extensions : null
    this.showsInlinePreview = Boolean(isObject(extensions) && extensions[PREVIEW_EXTENSION])
    const name = stringOrNull(isObject(clientInfo) ? clientInfo.name : null)
    this.clientName = addChatGptIfItStartedAdapter(name)
    const support = this.showsInlinePreview ? 'supported' : 'not supported'
    this.log(`client ${name || 'unknown'}: inline preview ${support}`)
    await this.refreshCatalog(DESCRIBE_TIMEOUT_MS).catch(() => {})
    if (!this.hasPresence) {
      this.hasPresence = true
      void this.clientName.then((client) =>
        keepConnectedToApplication(client, () => void this.refreshCatalogAndNotify()),
      )
    }
    return {
      protocolVersion: protocolVersion || DEFAULT_PROTOCOL_VERSION,
      capabilities: { tools: { listChanged: true }, resources: { listChanged: true } },
      serverInfo: SERVER_INFO,
      instructions: this.catalogue.instructions,
    }
  }

  /**
   * Tells the AI app to read the list of tools again, if the application now offers other tools. Called after each
   * successful connection to the application, because it may have been updated.
   */
  private async refreshCatalogAndNotify(): Promise<void> {
    if (!(await this.refreshCatalog().catch(() => false))) return
    this.write({ method: 'notifications/tools/list_changed' })
    this.write({ method: 'notifications/resources/list_changed' })
  }

  /** Reads the application's catalogue. Returns whether the AI app must read the list of tools again. */
  private async refreshCatalog(timeoutMs?: number): Promise<boolean> {
    const news = (await callApplication('describe', {}, timeoutMs)) as Partial<AssistantCatalogue> | null
    if (!Array.isArray(news?.tools) || !news.preview?.content?.text) return false
    const { instructions, tools, preview } = news
    this.catalogue = { instructions: instructions || this.own.instructions, tools, preview }
    return this.listedKey !== null && this.listedKey !== catalogKey(this.catalogue)
  }

  private readPage(uri: unknown): object {
    // While the application was closed, the AI app may have got the list of tools from this program. It then asks for
    // this program's own copy of the preview page.
    const page = [this.catalogue, this.own].find(({ preview }) => preview.content.uri === uri)
    if (!page) throw new RpcError(-32002, `Resource not found: ${String(uri)}`)
    return page.preview.content
  }

  private async callTool({ name, arguments: args }: JsonObject): Promise<unknown> {
    try {
      const client = await this.clientName
      const result = await callApplication('callTool', { name, arguments: args ?? {}, client })
      return toMcpToolResult(result, this.showsInlinePreview)
    } catch (error) {
      return { content: [{ type: 'text', text: messageOf(error) }], isError: true }
    }
  }
}

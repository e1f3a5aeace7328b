import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import type { Socket } from 'node:net'
import { join } from 'node:path'
import { readWithRetriesSync } from '../../platform/busyFiles'
import type { AssistantActivity, AssistantStatus } from '../../shared/bridge/assistant'
import { isObject, parseJsonOrUndefined, stringOrNull, type JsonObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import { AssistantSocket } from './assistantSocket'
import { catalogueOfThisVersion, TOOLS } from './toolCatalogue'
import { Chat } from './chat'
import { CONNECTOR_VERSION, MIN_CONNECTOR_VERSION } from './connectorVersion'
import { DISCOVERY_FILE, type AssistantDiscovery } from './discoveryFile'
import { LineReader } from './lineReader'
import { readToolArguments } from './toolArguments'
import { failureReason, textForAssistant, ToolError } from './toolError'

const SETTINGS_FILE = 'assistant-settings.json'
const PROTOCOL_VERSION = 1

/** The longest request in bytes. It is enough for a picture of 30 MiB as base64 and the other fields. */
const LONGEST_LINE = 48 * 1024 * 1024

const OUTDATED_CONNECTOR_MESSAGE =
  "Orvella's extension in Claude Desktop needs an update. Ask the person to open Orvella → Settings → AI Agents and click Update Claude Desktop Extension, then start a new chat."
const SWITCHED_OFF =
  'AI agent access is turned off. Turn on "Allow AI Agents" in Orvella → Settings, then try again.'

export type ToolHandlers = Record<string, (args: JsonObject, chat: Chat) => Promise<JsonObject>>

interface Options {
  userDataDir: string
  appVersion: string
  socketPath: string
  handlers: ToolHandlers
  onActivity?: (activity: AssistantActivity) => void
  /**
   * How often the socket file gets a new date, in milliseconds. Without one, macOS deletes it as an old temporary file.
   */
  touchMs?: number
}

interface PresenceEntry {
  client: string | null
  connectorVersion: number
  chatId: string | null
}

const isOutdated = ({ connectorVersion }: PresenceEntry) => connectorVersion < MIN_CONNECTOR_VERSION

/** The oldest adapters don't send a version. They count as version 1. */
const connectorVersionOf = (params: JsonObject): number => Number(params.connectorVersion) || 1

/**
 * The server for AI apps. It listens on a socket that only programs on this computer can open. It also answers while
 * access is switched off, so that an assistant can tell the user where to switch it on.
 */
export class AssistantControlServer {
  private readonly socket: AssistantSocket
  private readonly connections = new Set<Socket>()
  private readonly presence = new Map<Socket, PresenceEntry>()
  private readonly chats = new Map<string, Chat>()
  private enabled: boolean
  private lastActivity: AssistantStatus['lastActivity'] = null

  constructor(private readonly options: Options) {
    this.enabled = readEnabledSetting(join(options.userDataDir, SETTINGS_FILE))
    this.socket = new AssistantSocket(options.socketPath, {
      onConnection: (connection) => this.handleConnection(connection),
      onListening: (path) => this.writeDiscoveryFile(path),
      touchMs: options.touchMs,
    })
  }

  start(): void {
    this.socket.start()
  }

  stop(): void {
    try {
      rmSync(join(this.options.userDataDir, DISCOVERY_FILE), { force: true })
    } catch {
      // The old file does no harm, because the next start replaces it.
    }
    this.socket.stopAcceptingConnections()
    for (const connection of this.connections) connection.destroy()
  }

  /** Writes the file by which adapters find the socket. */
  private writeDiscoveryFile(socketPath: string): void {
    const { appVersion } = this.options
    const discovery: AssistantDiscovery = {
      protocol: PROTOCOL_VERSION,
      socketPath,
      pid: process.pid,
      appVersion,
    }
    try {
      this.writeDataFile(DISCOVERY_FILE, discovery)
      console.log(`[Assistant] listening on ${socketPath}`)
    } catch (error) {
      console.error(`[Assistant] couldn't write the file by which AI apps find Orvella: ${messageOf(error)}`)
    }
  }

  /** Stores whether AI apps may call tools. The server keeps running, so that it can tell them why they may not. */
  setEnabled(enabled: unknown) {
    this.enabled = Boolean(enabled)
    this.writeDataFile(SETTINGS_FILE, { enabled: this.enabled })
    this.reportActivity({ phase: 'status', enabled: this.enabled })
    return this.getStatus()
  }

  getStatus(): Omit<AssistantStatus, 'launch' | 'claudeDesktop'> {
    const { connections, outdated } = this.connectedClients()
    return {
      enabled: this.enabled,
      listening: this.socket.isListening,
      socketPath: this.socket.path,
      lastActivity: this.lastActivity,
      connections,
      outdatedConnections: outdated,
    }
  }

  private handleConnection(socket: Socket): void {
    this.connections.add(socket)
    const reader = new LineReader((line) => void this.handleMessage(line, socket))
    socket.on('data', (chunk) => {
      reader.push(chunk)
      if (reader.unfinished > LONGEST_LINE) socket.destroy()
    })
    socket.on('error', () => {})
    socket.on('close', () => {
      this.connections.delete(socket)
      const left = this.presence.get(socket)
      if (!left) return
      this.presence.delete(socket)
      if (left.chatId) this.chats.delete(left.chatId)
      this.reportConnections()
    })
  }

  private async handleMessage(line: string, socket: Socket): Promise<void> {
    const request = parseJsonOrUndefined(line)
    if (!isObject(request)) return
    const { id, method } = request
    const params = isObject(request.params) ? request.params : {}
    const chat = method === 'callTool' ? this.findOrCreateChat(params) : null
    const reply = (outcome: { result: unknown } | { error: { message: string } }) => {
      const answer = { id, ...outcome, ...chat?.memory }
      if (!socket.destroyed && socket.writable) socket.write(`${JSON.stringify(answer)}\n`)
    }
    try {
      reply({
        result: chat
          ? await this.callTool(params, chat)
          : await this.answerNonToolRequest(method, params, socket),
      })
    } catch (error) {
      const tool = stringOrNull(params.name) ?? undefined
      this.reportActivity({
        phase: 'error',
        ...(tool && { tool }),
        client: stringOrNull(params.client),
        message: failureReason(error),
      })
      reply({ error: { message: textForAssistant(error) } })
    }
  }

  private answerNonToolRequest(method: unknown, params: JsonObject, socket: Socket): object {
    const { enabled } = this
    switch (method) {
      case 'hello':
        return { protocol: PROTOCOL_VERSION, appVersion: this.options.appVersion, enabled }
      case 'presence':
        this.addPresence(params, socket)
        return { enabled }
      case 'describe':
        return {
          connectorVersion: CONNECTOR_VERSION,
          minConnectorVersion: MIN_CONNECTOR_VERSION,
          ...catalogueOfThisVersion(),
        }
      default:
        throw new ToolError(`Unknown method ${String(method)}`)
    }
  }

  private async callTool(params: JsonObject, chat: Chat): Promise<unknown> {
    if (connectorVersionOf(params) < MIN_CONNECTOR_VERSION) throw new ToolError(OUTDATED_CONNECTOR_MESSAGE)
    if (!this.enabled) throw new ToolError(SWITCHED_OFF)
    const tool = String(params.name)
    const described = TOOLS.find(({ name }) => name === tool)
    const handler = described && this.options.handlers[tool]
    if (!handler) throw new ToolError(`Unknown tool ${tool}`)
    const client = stringOrNull(params.client)
    this.reportActivity({ phase: 'start', tool, client })
    const result = await handler(readToolArguments(described, params.arguments), chat)
    this.lastActivity = { tool, client, at: new Date().toISOString() }
    this.reportActivity({ phase: 'done', tool, client })
    return result
  }

  /** Older adapters don't send the id of their chat, so all chats of their AI app count as one. */
  private findOrCreateChat(params: JsonObject): Chat {
    const id = stringOrNull(params.chat) ?? `of ${stringOrNull(params.client)}`
    const chat = this.chats.get(id) ?? new Chat(params)
    this.chats.set(id, chat)
    return chat
  }

  private addPresence(params: JsonObject, socket: Socket): void {
    if (this.presence.has(socket) || socket.destroyed) return
    this.presence.set(socket, {
      client: stringOrNull(params.client),
      connectorVersion: connectorVersionOf(params),
      chatId: stringOrNull(params.chat),
    })
    this.reportConnections()
  }

  private connectedClients() {
    const entries = [...this.presence.values()]
    const clients = (some: PresenceEntry[]) => some.map(({ client }) => client)
    return { connections: clients(entries), outdated: clients(entries.filter(isOutdated)) }
  }

  private reportConnections(): void {
    this.reportActivity({ phase: 'connections', ...this.connectedClients() })
  }

  private reportActivity(activity: AssistantActivity): void {
    this.options.onActivity?.(activity)
  }

  private writeDataFile(name: string, content: object): void {
    const { userDataDir } = this.options
    mkdirSync(userDataDir, { recursive: true })
    writeFileSync(join(userDataDir, name), JSON.stringify(content, null, 2), { mode: 0o600 })
  }
}

function readEnabledSetting(path: string): boolean {
  try {
    const settings = parseJsonOrUndefined(readWithRetriesSync(path).toString())
    return isObject(settings) && settings.enabled === true
  } catch {
    return false
  }
}

import { once } from 'node:events'
import { createServer as createHttpServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createHttpsServer } from 'node:https'
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net'
import { createServer as createTlsServer } from 'node:tls'
import type { TvBehaviour } from './behaviour'
import { selfSignedCertificate } from './certificate'
import type { TvChannels } from './channels'

const TLS_HANDSHAKE = 0x16
/** No server uses this port, so connections to it are refused. */
export const CLOSED_PORT = 1

let certificate: ReturnType<typeof selfSignedCertificate> | undefined

interface Tv {
  behaviour: TvBehaviour
  channels: TvChannels
  answersRequests(): boolean
  refusesConnections(): boolean
  answerHttp(request: IncomingMessage, response: ServerResponse): void
}

/**
 * The TV's two permanent ports, and its side sockets. A side socket is an extra connection that transfers a single
 * picture.
 */
export class TvPorts {
  private readonly sockets = new Set<Socket>()
  private readonly sideSockets = new Set<Socket>()
  private readonly servers = new Set<Server>()
  plain = 0
  secure = 0

  constructor(private readonly tv: Tv) {
    certificate ??= selfSignedCertificate('SmartViewSDK')
  }

  async open() {
    const { channels, answerHttp } = this.tv
    const web = createHttpServer(answerHttp)
    web.on('upgrade', (request, socket, head) => channels.acceptWebSocket(request, socket, head, false))
    const secureWeb = createHttpsServer({ ...certificate }, answerHttp)
    secureWeb.on('upgrade', (request, socket, head) => channels.acceptWebSocket(request, socket, head, true))

    this.plain = portOf(await this.listen((socket) => web.emit('connection', socket)))
    const front = await this.listen((socket) => {
      // Both encrypted and plain connections can arrive at this port. The first byte of a connection shows which kind
      // it is.
      socket.once('data', (start: Buffer) => {
        socket.pause()
        socket.unshift(start)
        if (start[0] === TLS_HANDSHAKE) return void secureWeb.emit('connection', socket)
        if (!this.tv.behaviour.plainOnSecurePort) return void socket.destroy()
        web.emit('connection', socket)
        socket.resume()
      })
    })
    this.secure = portOf(front)
  }

  /** Opens a port for a single connection, and returns the port's number. */
  async openSideSocket(secure: boolean, serve: (socket: Socket) => void): Promise<number> {
    const begin = (socket: Socket) => {
      this.sideSockets.add(socket)
      socket.on('close', () => this.sideSockets.delete(socket))
      socket.on('error', () => undefined)
      serve(socket)
    }
    const tls = createTlsServer({ ...certificate }, begin)
    const server = await this.listen((socket) => {
      server.close()
      if (secure) tls.emit('connection', socket)
      else begin(socket)
    })
    return portOf(server)
  }

  /** Cuts every connection without notice. */
  cutAllConnections() {
    for (const socket of this.sockets) socket.destroy()
  }

  /**
   * Makes picture transfers hang, as when the TV loses its power: the connections stay open, but the TV reads nothing
   * more.
   */
  hangOpenTransfers() {
    for (const socket of this.sideSockets) socket.pause()
  }

  close() {
    this.cutAllConnections()
    for (const server of this.servers) server.close()
  }

  private async listen(serve: (socket: Socket) => void): Promise<Server> {
    const server = createServer((socket) => {
      this.sockets.add(socket)
      socket.on('close', () => this.sockets.delete(socket))
      socket.on('error', () => undefined)
      if (this.tv.answersRequests()) serve(socket)
      else if (this.tv.refusesConnections()) socket.resetAndDestroy()
    })
    this.servers.add(server)
    server.on('close', () => this.servers.delete(server))
    server.listen(0, '127.0.0.1')
    await once(server, 'listening')
    return server
  }
}

function portOf(server: Server) {
  return (server.address() as AddressInfo).port
}

import type { Lan, LanUdpSocket } from '../../../platform/lan'

const GROUP = { host: '239.255.255.250', port: 1900 }

export interface SsdpResponse {
  ip: string
  statusCode: number
  /** The header names are in lower case. */
  headers: Record<string, string | undefined>
}

/** Searches the home networks for devices of one type, and reports their answers until it is stopped. */
export class SsdpSearch {
  private readonly sockets: LanUdpSocket[] = []

  constructor(
    private readonly lan: Lan,
    private readonly searchTarget: string,
    private readonly responded: (response: SsdpResponse) => void,
  ) {}

  /**
   * Sends the search request to each network. `localAddresses` has the computer's address in each network. Without
   * these addresses, the system would use only one network.
   */
  async start(localAddresses: (string | undefined)[]): Promise<void> {
    const { host, port } = GROUP
    const search = [
      'M-SEARCH * HTTP/1.1',
      `HOST: ${host}:${port}`,
      'MAN: "ssdp:discover"',
      'MX: 3',
      `ST: ${this.searchTarget}`,
      '\r\n',
    ].join('\r\n')
    // Errors are ignored, because `TvSearch` afterwards also sends a request to each address in these networks.
    await Promise.allSettled(
      localAddresses.map(async (localAddress) => {
        const socket = await this.lan.openUdp({ broadcast: false, localAddress })
        this.sockets.push(socket)
        socket.onMessage((data, from) => {
          const response = readResponse(Buffer.from(data).toString(), from.host)
          if (response) this.responded(response)
        })
        await socket.send(Buffer.from(search), GROUP)
      }),
    )
  }

  stop(): void {
    for (const socket of this.sockets) socket.close()
  }
}

function readResponse(text: string, ip: string): SsdpResponse | null {
  const statusCode = Number(/^HTTP\/\S+ (\d+)/.exec(text)?.[1])
  if (!statusCode) return null
  const headers = Array.from(text.matchAll(/^([\w-]+):(.*)$/gm), ([, name, value]) => [
    name!.toLowerCase(),
    value!.trim(),
  ])
  return { ip, statusCode, headers: Object.fromEntries(headers) as SsdpResponse['headers'] }
}

import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { AiAppPages } from './assistant/aiAppPages'
import type { ArrangedWall } from './livingRoom/tvPositions'
import { answerLivingRoomRequest } from './livingRoom/livingRoomRoutes'
import { HomeNetwork } from './network'
import { SimulatedTv, type TvOptions } from './tv/simulatedTv'

const names = ['Living Room', 'Bedroom', 'Hallway', 'Kitchen', 'Studio', 'Library']

export interface HomeOptions {
  /**
   * The TVs in the home, by default a single one. `main.ts` lists the TVs that `npm start` creates. TVs without an
   * address get 192.168.77.21, 192.168.77.22 and so on.
   */
  tvs?: TvOptions[]
  /** The folder in which the TVs store their state between runs. */
  folder?: string
  /** The address of the simulated account server's web page. The page that shows the TVs links to it. */
  accountPage?: string
  /**
   * The program that AI apps start to reach Orvella. With this option, the page that shows the TVs links to a simulated
   * AI app.
   */
  aiAppLauncher?: string
  /**
   * How the user has arranged the TVs on a wall in Orvella. The page that shows the TVs arranges them in the same way.
   * Without an arrangement, the TVs hang in a row.
   */
  wall?: () => ArrangedWall | undefined
}

/**
 * Starts a simulated home on this machine. An application in the same process uses the home's network through `lan`.
 * Other processes use the server at `address`, which also has a page that shows the TVs and what is on them.
 */
export async function startHome({
  tvs: options = [{}],
  folder,
  accountPage,
  aiAppLauncher,
  wall,
}: HomeOptions = {}) {
  const network = new HomeNetwork()
  await network.open()
  const tvs = options.map((tv, i) => {
    const ip = `192.168.77.${21 + i}`
    const memory = folder ? join(folder, ip) : null
    return new SimulatedTv({ name: names[i % names.length], ip, skippedWorks: i * 11, folder: memory, ...tv })
  })
  for (const tv of tvs) {
    await tv.start()
    network.addDevice(tv)
    tv.eventLog.onChange(() => network.announceChanges())
  }

  const aiApps = aiAppLauncher ? new AiAppPages(aiAppLauncher) : null
  const room = { tvs, accountPage, aiAppPage: aiApps && AiAppPages.path, wall, clock: network }
  const server = createServer((request, response) => {
    const answerWithError = (error: unknown) => response.writeHead(500).end(String(error))
    if (isFromOtherOrigin(request)) response.writeHead(403).end()
    else if (request.url === '/lan') network.streamMap(response)
    else if (aiApps && request.url?.startsWith(AiAppPages.path)) {
      aiApps.answerRequest(request, response).catch(answerWithError)
    } else answerLivingRoomRequest(room, request, response).catch(answerWithError)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')

  let running = true
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    lan: network.lan,
    /** Sets the home's clock forward to a time of day, such as "07:59". */
    advanceClockTo: (timeOfDay: string) => network.advanceClockTo(timeOfDay),
    tvs,
    stop() {
      if (!running) return
      running = false
      for (const tv of tvs) tv.stop()
      aiApps?.close()
      network.close()
      server.close()
      server.closeAllConnections()
    },
  }
}

/** True for requests with which a page of another origin could control the home. */
function isFromOtherOrigin({ headers }: IncomingMessage) {
  const { host, origin } = headers
  return (
    !/^(127\.0\.0\.1|localhost):\d+$/.test(host ?? '') ||
    (origin !== undefined && origin !== `http://${host}`)
  )
}

export type SimulatedHome = Awaited<ReturnType<typeof startHome>>

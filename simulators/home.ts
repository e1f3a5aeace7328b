import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { HomeNetwork } from './network'
import { SimulatedTv, type TvOptions } from './tv/simulatedTv'

const names = ['Living Room', 'Bedroom', 'Hallway', 'Kitchen', 'Studio', 'Library']

export interface HomeOptions {
  /** The TVs that hang there; they get addresses from 192.168.77.21 on. */
  tvs?: TvOptions[]
}

/**
 * A home on this machine. `lan` is its network as the application sees it; another process finds the same under
 * `address`.
 */
export async function startHome({ tvs: options = [{}] }: HomeOptions = {}) {
  const network = new HomeNetwork()
  await network.open()
  const tvs = options.map(
    (tv, i) => new SimulatedTv({ name: names[i % names.length], ip: `192.168.77.${21 + i}`, ...tv }),
  )
  for (const tv of tvs) {
    await tv.start()
    network.add(tv)
    tv.diary.watch(() => network.changed())
  }
  const server = createServer((request, response) => {
    if (request.url === '/lan') network.serveMap(request, response)
    else response.writeHead(404).end()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')

  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    lan: network.lan,
    tvs,
    stop() {
      for (const tv of tvs) tv.stop()
      network.close()
      server.close()
      server.closeAllConnections()
    },
  }
}

export type SimulatedHome = Awaited<ReturnType<typeof startHome>>

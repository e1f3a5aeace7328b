import { Socket } from 'node:net'

/**
 * From now on no connection of this process leaves this machine, whoever opens it: records may name servers
 * anywhere, such as those of their pictures.
 */
export function stayOnThisMachine(): void {
  Socket.prototype.connect = new Proxy(Socket.prototype.connect, {
    apply(connect, socket: Socket, args: unknown[]) {
      const host = hostIn(args)
      if (isHere(host)) return Reflect.apply(connect, socket, args)
      const error = new Error(`${host} is not on this machine. Only --lan opens the way to it.`)
      // Its opener isn't done with it yet.
      process.nextTick(() => socket.destroy(error))
      return socket
    },
  })
}

/** Options or a port and a host; Node's own modules hand both over in a list. */
function hostIn(args: unknown[]): string | undefined {
  const [first, second] = args.flat()
  if (typeof first === 'object') return (first as { host?: string } | null)?.host
  return typeof second === 'string' ? second : undefined
}

const isHere = (host: string | undefined) => !host || /^(localhost|127(\.\d+){3}|::1)$/.test(host)

import { Socket } from 'node:net'

/**
 * Makes all TCP connections of this process to other computers fail. Used for tests and simulated homes: saved records
 * may contain addresses on the internet, such as those of pictures, and these must not be requested.
 */
export function allowOnlyLoopbackTcpConnections(): void {
  Socket.prototype.connect = new Proxy(Socket.prototype.connect, {
    apply(connect, socket: Socket, args: unknown[]) {
      const host = hostIn(args)
      if (isLoopback(host)) return Reflect.apply(connect, socket, args)
      const error = new Error(`${host} is not on this machine. Only --lan opens the way to it.`)
      // The socket fails a moment later, because the caller adds its error listener only after this call.
      process.nextTick(() => socket.destroy(error))
      return socket
    },
  })
}

/**
 * Returns the host from the arguments of `connect`, which are options, or a port and a host. Node.js's own modules pass
 * these arguments in an array.
 */
function hostIn(args: unknown[]): string | undefined {
  const [first, second] = args.flat()
  if (typeof first === 'object') return (first as { host?: string } | null)?.host
  return typeof second === 'string' ? second : undefined
}

const isLoopback = (host: string | undefined) => !host || /^(localhost|127(\.\d+){3}|::1)$/.test(host)

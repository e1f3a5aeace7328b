import { WebSocket } from 'ws'
import type { Lan } from '../../../platform/lan'
import { findTv } from '../tvAddress'
import { withoutToken } from '../tvErrors'

export type ChannelName = 'com.samsung.art-app' | 'samsung.remote.control'

/** The TV shows the decoded name when it asks its viewer to allow the connection. */
const APP_NAME = Buffer.from('Orvella').toString('base64')

/** Opens one of a TV's channels: with a token on its secure port, else on the plain one. */
export function openChannel(lan: Lan, ip: string, channel: ChannelName, token: string | null): WebSocket {
  const port = token ? 8002 : 8001
  const address = findTv(lan, ip, port)
  if (!address) throw new Error(`Nothing answers at ${ip}:${port}`)
  const host = address.host.includes(':') ? `[${address.host}]` : address.host
  const url = `${token ? 'wss' : 'ws'}://${host}:${address.port}/api/v2/channels/${channel}?name=${APP_NAME}`
  try {
    return new WebSocket(token ? `${url}&token=${token}` : url, {
      rejectUnauthorized: false,
      perMessageDeflate: false,
      // Some TVs send text that isn't quite UTF-8. That must not end the connection.
      skipUTF8Validation: true,
    })
  } catch (error) {
    throw withoutToken(error)
  }
}

import { WebSocket } from 'ws'
import type { Lan } from '../../../../platform/lan'
import { MAX_ANSWER_BYTES } from '../../fetchTvJson'
import { addressToConnectTo } from '../../tvAddress'
import { defaultTimeLimits } from '../../timeLimits'
import { errorWithoutToken } from '../../tvErrors'

export type ChannelName = 'com.samsung.art-app' | 'samsung.remote.control'

/** The TV shows the decoded name when it asks its viewer to allow the connection. */
const APP_NAME = Buffer.from('Orvella').toString('base64')

/**
 * Opens a web socket to one of a TV's channels. Uses the TV's secure port if there is a token, and the unencrypted port
 * otherwise.
 */
export function createTvSocket(lan: Lan, ip: string, channel: ChannelName, token: string | null): WebSocket {
  const port = token ? 8002 : 8001
  const address = addressToConnectTo(lan, ip, port)
  if (!address) throw new Error(`Nothing answers at ${ip}:${port}`)
  const host = address.host.includes(':') ? `[${address.host}]` : address.host
  const url = `${token ? 'wss' : 'ws'}://${host}:${address.port}/api/v2/channels/${channel}?name=${APP_NAME}`
  try {
    return new WebSocket(token ? `${url}&token=${token}` : url, {
      // TVs sign their certificates themselves, so these can't be checked.
      rejectUnauthorized: false,
      perMessageDeflate: false,
      handshakeTimeout: defaultTimeLimits.socketOpen,
      // Larger messages would block the host for seconds, or fill its memory.
      maxPayload: MAX_ANSWER_BYTES,
      // Some TVs send text that isn't valid UTF-8. Without this option, such text would end the connection.
      skipUTF8Validation: true,
    })
  } catch (error) {
    throw errorWithoutToken(error)
  }
}

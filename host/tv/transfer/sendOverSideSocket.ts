import type { Lan } from '../../../platform/lan'
import { codedError } from '../../../shared/errorCodes'
import { messageOf } from '../../../shared/messageOf'
import { parseIntOfFirstPresent, type JsonObject } from '../../../shared/jsonObject'
import { isTlsFlagSet, createSideSocket } from './sideSocket'
import type { TvTimeLimits } from '../timeLimits'
import { isIpOrPlainHostName } from '../tvAddress'

export interface SideTransfer {
  lan: Lan
  /** The address where the TV waits for the picture, as the TV has sent it. */
  connInfo: JsonObject
  header: Buffer
  picture: Buffer
  limits: Pick<TvTimeLimits, 'sideTransfer' | 'sideTransferLinger'>
  record(phase: string, details: JsonObject): void
  /** Called when the last byte has been written to the network. */
  fullySent?(): void
  signal?: AbortSignal
}

/** All failures have the same code, because another attempt may succeed after each of them. */
const transferError = (message: string) => codedError('TRANSFER_FAILED', message)

/**
 * Sends a picture to the socket that a TV has opened for it. Resolves when the whole picture was sent and the socket
 * has closed.
 */
export function sendOverSideSocket(transfer: SideTransfer): Promise<void> {
  const { lan, connInfo, header, picture, limits, record } = transfer
  const host = String(connInfo.ip || connInfo.host || '?')
  const port = parseIntOfFirstPresent(connInfo.port)
  const secured = isTlsFlagSet(connInfo.secured)
  const target = `${host}:${String(connInfo.port ?? '?')}`

  return new Promise((resolve, reject) => {
    if (!isIpOrPlainHostName(host) || !(port >= 1 && port <= 65535)) {
      return reject(transferError(`Invalid upload address from TV: ${target}`))
    }
    let isTransmitted = false
    const written = (error?: Error | null) => {
      if (error) return record('socket-write-error', { error: error.message })
      record('socket-write-complete', { fileSize: picture.length })
      isTransmitted = true
      transfer.fullySent?.()
      clearTimeout(timer)
      timer = setTimeout(() => socket?.destroy(), limits.sideTransferLinger)
    }
    record('socket-connecting', { connectionInfo: { host, port, secured } })
    const socket = createSideSocket(lan, { host, port, secured }, () => {
      record('socket-connected', { transport: secured ? 'tls' : 'tcp' })
      socket?.write(header)
      record('socket-write-start', { fileSize: picture.length })
      socket?.write(picture, written)
    })
    if (!socket) return reject(transferError(`Transfer to ${target} failed: nothing answers there`))
    let timer = setTimeout(() => {
      reject(transferError(`Transfer to ${target} timed out (TV-reported address)`))
      socket.destroy()
    }, limits.sideTransfer)
    transfer.signal?.addEventListener('abort', () => socket.destroy())
    // Reads what the TV sends, and ignores it. Closing a socket with unread data can cut off the picture.
    socket.resume()
    socket.on('error', (error: NodeJS.ErrnoException) => {
      const reason = messageOf(error) || error.code || 'socket error'
      record('socket-error', { host, port, error: reason })
      reject(transferError(`Transfer to ${target} failed: ${reason}`))
    })
    socket.on('close', (hadError: boolean) => {
      clearTimeout(timer)
      record('socket-close', { hadError, dataTransmitted: isTransmitted })
      if (isTransmitted) resolve()
      else reject(transferError(`Connection to ${target} closed before data was fully sent`))
    })
  })
}

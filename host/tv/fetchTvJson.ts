import { get } from 'node:http'
import type { Lan } from '../../platform/lan'
import { messageOf } from '../../shared/messageOf'
import { addressToConnectTo } from './tvAddress'

/** The largest answer in bytes that is accepted from a TV. An art list with 20,000 pieces is smaller. */
export const MAX_ANSWER_BYTES = 8 * 1024 * 1024

export interface TvJsonAnswer {
  status: number
  statusText: string
  /** Null for an empty body. */
  data: unknown
}

/** Reads from a TV's REST interface. Rejects if the answer is late, isn't valid JSON or has an error status. */
export async function fetchTvJson(
  lan: Lan,
  ip: string,
  apiPath: string,
  { port = 8001, timeoutMs = 5000 } = {},
): Promise<TvJsonAnswer> {
  const { status, statusText, body } = await httpGetFromTv(lan, ip, port, apiPath, timeoutMs)
  const data = body ? parseJson(body) : null
  if (status < 200 || status > 299) throw new Error(`HTTP ${status}`)
  return { status, statusText, data }
}

/** Returns the TV's answer, with any status. Rejects if it isn't complete in time. Redirects aren't followed. */
export async function httpGetFromTv(lan: Lan, ip: string, port: number, path: string, timeoutMs: number) {
  const address = addressToConnectTo(lan, ip, port)
  if (!address) throw new Error(`Nothing answers at ${ip}:${port}`)
  return new Promise<{ status: number; statusText: string; body: string }>((resolve, reject) => {
    const request = get({ ...address, path, agent: false }, (response) => {
      const chunks: Buffer[] = []
      let length = 0
      response.on('data', (chunk: Buffer) => {
        chunks.push(chunk)
        length += chunk.length
        if (length > MAX_ANSWER_BYTES) request.destroy(new Error("The TV's answer is too long"))
      })
      response.on('error', reject)
      response.on('end', () =>
        resolve({
          status: response.statusCode ?? 0,
          statusText: response.statusMessage ?? '',
          body: Buffer.concat(chunks).toString(),
        }),
      )
    })
    const timer = setTimeout(() => {
      reject(new Error('Timeout'))
      request.destroy()
    }, timeoutMs)
    request.on('error', reject)
    request.on('close', () => clearTimeout(timer))
  })
}

function parseJson(body: string): unknown {
  try {
    return JSON.parse(body)
  } catch (error) {
    throw new Error(`Invalid JSON response: ${messageOf(error)}`)
  }
}

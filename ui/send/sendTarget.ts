import type { TvConnectionStatus } from '../../shared/bridge/tv'
import { hostBridge } from '../bridge'
import { jsonStorage } from '../shell/jsonStorage'
import type { WindowTv } from '../shell/savedTvs'

interface TargetWishes {
  connectedIp?: string | null
  /** Null for no choice; left out, the remembered one counts. */
  chosenIp?: string | null
}

/** The chosen TV, else the one that is connected, else the first. */
export function resolveSendTargetTv(
  tvs: readonly WindowTv[],
  { connectedIp, chosenIp = jsonStorage.get<string | null>('sendTargetTvIp', null) }: TargetWishes = {},
): WindowTv | null {
  const at = (ip: string | null | undefined) => (ip ? tvs.find((tv) => tv.ip === ip) : undefined)
  return at(chosenIp) ?? at(connectedIp) ?? tvs[0] ?? null
}

export interface SendTargetStatus {
  tv: WindowTv | null
  /** The main connection can send to this very TV. */
  isAuthorized: boolean
  status: TvConnectionStatus | null
}

export async function getSendTargetStatus(
  tvs: readonly WindowTv[],
  { chosenIp }: Pick<TargetWishes, 'chosenIp'> = {},
): Promise<SendTargetStatus> {
  let status: TvConnectionStatus | null = null
  try {
    status = await hostBridge.tvConnection.getStatus()
  } catch (error) {
    console.warn('Failed to read TV connection status:', error)
  }
  const tv = resolveSendTargetTv(tvs, { connectedIp: status?.ip, chosenIp })
  return { tv, isAuthorized: tv !== null && status?.state === 'authorized' && status.ip === tv.ip, status }
}

export const couldNotConnectMessage = (tv: WindowTv | null | undefined): string =>
  `Couldn't connect to ${tv?.customName || tv?.name || tv?.deviceName || 'your TV'}`

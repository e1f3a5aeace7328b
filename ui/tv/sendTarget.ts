import type { Orientation } from '../../shared/bridge/pictures'
import type { TvConnectionStatus } from '../../shared/bridge/tv'
import { hostBridge } from '../bridge'
import { jsonStorage } from '../window/jsonStorage'
import { isSameTv, type WindowTv } from '../window/savedTvs'
import { appStore } from '../window/store/appStore'
import { normalizeOrientation } from './tvOrientation'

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

interface SendTargetStatus {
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
  const tv = resolveSendTargetTv(tvs.map(withAddressByNow), { connectedIp: status?.ip, chosenIp })
  return { tv, isAuthorized: tv !== null && status?.state === 'authorized' && status.ip === tv.ip, status }
}

/** Whoever has begun before the router exchanged two TVs' addresses still means the same TV. */
function withAddressByNow(tv: WindowTv): WindowTv {
  const saved = appStore.getState().tvManagement.selectedTVs.find((other) => isSameTv(other, tv))
  return saved && saved.ip !== tv.ip ? { ...tv, ip: saved.ip } : tv
}

export const couldNotConnectMessage = (tv: WindowTv | null | undefined): string =>
  `Couldn't connect to ${tv?.customName || tv?.name || tv?.deviceName || 'your TV'}`

/** A picture goes to the TV that the main connection is on, whatever was chosen earlier. */
export async function resolveUploadTv(tvs: readonly WindowTv[]): Promise<WindowTv | null> {
  try {
    const { ip } = await hostBridge.tvConnection.getStatus()
    if (ip) return tvs.find((tv) => tv.ip === ip) ?? { ip }
  } catch (error) {
    console.warn('Failed to resolve connected TV before upload:', error)
  }
  return resolveSendTargetTv(tvs)
}

/** How the picture must be shaped for the TV. */
export const tvOrientationOr = (tv: WindowTv | null | undefined, fallback: Orientation): Orientation =>
  normalizeOrientation(tv?.orientation) ?? fallback

export type NamedTv = Pick<WindowTv, 'customName' | 'name'> & { ip?: string | null }

export const tvNameOf = ({ customName, name, ip }: NamedTv): string => customName || name || ip || 'TV'

import type { Lan } from '../../platform/lan'
import type { TvRecord } from '../../shared/bridge/tv'
import { fetchDeviceInformation, type DeviceInformation } from './deviceInformation'
import type { TvTimeLimits } from './timeLimits'
import { messageOf } from './tvErrors'

/** `payload` holds a frame's bytes; a recorder keeps a summary of them. */
export type DiagnosticEntry = { phase: string; payload?: Uint8Array; [field: string]: unknown }

/** Is told what happens on a connection. It never fails, so that recording can't fail what it records. */
export interface ConnectionRecorder {
  slideshow(entry: DiagnosticEntry): void
  thumbnail(entry: DiagnosticEntry): void
  frame(entry: DiagnosticEntry): void
}

export interface TvProbe {
  /** The connection and its TV in a few fields, for the logs. */
  info: Record<string, unknown>
  /** Why the TV doesn't answer; null when it does. */
  unreachable: string | null
  device: DeviceInformation | null
}

export interface ConnectionDiagnostics extends ConnectionRecorder {
  /** Asks the TV for its device information. Never fails. */
  probe(tv: TvRecord): Promise<TvProbe>
}

/** Probes, and keeps no record of what happens. */
export function probingOnly(lan: Lan, limits: Pick<TvTimeLimits, 'probe'>): ConnectionDiagnostics {
  const record = () => {}
  return {
    slideshow: record,
    thumbnail: record,
    frame: record,
    async probe(tv) {
      try {
        const { status, statusText, device } = await fetchDeviceInformation(lan, tv.ip, limits.probe)
        const info = { httpConnectivity: { reachable: true, status, statusText } }
        return { info, device, unreachable: null }
      } catch (error) {
        const unreachable = messageOf(error)
        return {
          info: { httpConnectivity: { reachable: false, error: unreachable } },
          device: null,
          unreachable,
        }
      }
    },
  }
}

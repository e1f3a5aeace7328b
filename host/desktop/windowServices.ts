import type { DesktopWindow } from '../../platform/desktop'
import type { TvConnectResult, TvRecord } from '../../shared/bridge/tv'
import type { Host } from '../host'

/** What the host itself asks of the main window's TV connection. */
export interface MainConnectionPort {
  readonly inUse: boolean
  whenFree(): Promise<void>
  connect(tv: TvRecord): Promise<TvConnectResult>
  disconnect(): unknown
  setAutoReconnectEnabled(enabled: boolean): void
  /** Drops a socket that died while the computer slept. */
  resetForWake(): void
}

/** Services that belong to a window. A new main window replaces them all; before the first there are none. */
export interface WindowServices {
  mainConnection: MainConnectionPort | null
}

export interface WindowService {
  name: string
  /** Null until the service exists. Runs in the turn that opens the window, so no request comes too early. */
  run: ((host: Host, window: DesktopWindow) => void) | null
}

export const mainWindowServices: WindowService[] = [
  { name: 'make the main TV connection', run: null },
  { name: 'make the pool of TV connections', run: null },
  { name: 'start the reporter of test builds', run: null },
  { name: 'make the discovery of TVs', run: null },
  { name: 'make the thumbnail cache', run: null },
  { name: 'make the art library', run: null },
]

/** Onboarding only looks for TVs. */
export const gateWindowServices: WindowService[] = [
  { name: 'make the discovery of TVs for onboarding', run: null },
]

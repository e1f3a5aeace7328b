import type { Lan } from '../../platform/lan'
import type { TvConnectionState, TvRecord } from '../../shared/bridge/tv'
import { createInProcessPictureWork } from '../images/process/pictureWork'
import { ConnectionDiagnostics } from './connection/diagnostics/connectionDiagnostics'
import { ImageTransferService } from './transfer/imageTransferService'
import { SentRequests } from './connection/messages/sentRequests'
import {
  TvConnection,
  type TvConnectionEvent,
  type TvConnectionOptions,
  type TvConnectionServices,
} from './connection/tvConnection'
import { defaultTimeLimits, type TvTimeLimits } from './timeLimits'
import { TvTokenService } from './connection/pairing/tvTokenService'
import type { WakeOnLanService } from './connection/wakeOnLanService'

/** These limits are short enough for tests, and long enough for a busy machine. */
const shortLimits: TvTimeLimits = {
  ...defaultTimeLimits,
  probe: 500,
  probePause: 20,
  rePairing: 30,
  legacyAnswer: 300,
  sideTransferLinger: 50,
}

/**
 * The services that TV connections share, for tests. Tests can read what was written to the store (`stored`) and to the
 * logs (`logged`). To simulate a restart, pass the `stored` of an earlier call.
 */
export function createTestTvServices(
  lan: Lan,
  limits: Partial<TvTimeLimits> = {},
  stored = new Map<string, unknown>(),
) {
  const store = {
    view: (key: string) => (stored.get(key) ?? null) as never,
    atomicRead: async (key: string) => stored.get(key) ?? null,
    atomicWrite: async (key: string, value: unknown) => Boolean(stored.set(key, value)),
    atomicDelete: async (key: string) => stored.delete(key) || true,
  }
  const logged: unknown[] = []
  const log = (...entry: unknown[]) => void logged.push(entry)
  // All services share the object `limits`, so that a test can change the limits later.
  const options = { lan, limits: { ...shortLimits, ...limits } }
  const errorLog = { captureTvConnectionError: log } as unknown as TvConnectionServices['errorLog']
  const transfers = new ImageTransferService({ ...options, images: createInProcessPictureWork(), store })
  const services: TvConnectionServices & {
    limits: TvTimeLimits
    waker: Pick<WakeOnLanService, 'wake' | 'getMac' | 'resolveAndRememberMac'>
  } = {
    ...options,
    errorLog,
    breadcrumbs: { addBreadcrumbWithStorage: log } as unknown as TvConnectionServices['breadcrumbs'],
    tokens: new TvTokenService({ ...options, errorLog, store }),
    transfers,
    waker: { wake: () => () => {}, getMac: () => null, resolveAndRememberMac: async () => null },
    sentRequests: new SentRequests(),
    diagnosticsOf: (connection) => new ConnectionDiagnostics(connection, { ...options, transfers }),
  }

  return {
    services,
    stored,
    logged,
    /** Creates a connection, and records the events that it reports. */
    connection(connectionOptions: TvConnectionOptions = {}) {
      const events: TvConnectionEvent[] = []
      const connection = new TvConnection(services, {
        ...connectionOptions,
        onEvent: (...event) => void events.push(event),
      })
      return {
        connection,
        events,
        states: (): TvConnectionState[] =>
          events.flatMap(([kind, payload]) => (kind === 'connection-change' ? [payload.state] : [])),
        prompts: () =>
          events.flatMap(([kind, payload]) => (kind === 'authorization-prompt' ? [payload.phase] : [])),
        async pair(tv: TvRecord) {
          await connection.connect(tv)
          return connection
        },
      }
    },
  }
}

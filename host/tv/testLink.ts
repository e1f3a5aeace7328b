import type { Lan } from '../../platform/lan'
import type { TvConnectionState, TvRecord } from '../../shared/bridge/tv'
import { ImageLibraryService } from '../images/imageLibraryService'
import { probingOnly } from './connectionDiagnostics'
import { ImageTransferService } from './imageTransferService'
import { OwnRequests } from './ownRequests'
import {
  SimpleTvConnection,
  type TvConnectionEvent,
  type TvConnectionOptions,
  type TvConnectionServices,
} from './simpleTvConnection'
import { defaultTimeLimits, type TvTimeLimits } from './timeLimits'
import { TvTokenService } from './tvTokenService'

/** Short enough for tests, long enough for a busy machine. */
const shortLimits: TvTimeLimits = {
  ...defaultTimeLimits,
  probe: 300,
  probePause: 20,
  modelQuestion: 300,
  reconnect: 30,
  rePairing: 30,
  answer: 400,
  artList: 600,
  legacyAnswer: 60,
  sideTransferLinger: 50,
}

/** All that connections share, for tests: a store in memory, and logs that are kept to be looked at. */
export function createTestLink(lan: Lan, limits: Partial<TvTimeLimits> = {}) {
  const stored = new Map<string, unknown>()
  const logged: unknown[] = []
  const log = (...entry: unknown[]) => void logged.push(entry)
  const options = { lan, limits: { ...shortLimits, ...limits } }
  const errorLog = { captureTvConnectionError: log } as unknown as TvConnectionServices['errorLog']
  const services: TvConnectionServices = {
    ...options,
    errorLog,
    breadcrumbs: { addBreadcrumbWithStorage: log } as unknown as TvConnectionServices['breadcrumbs'],
    tokens: new TvTokenService({
      ...options,
      errorLog,
      store: {
        atomicRead: async (key) => stored.get(key) ?? null,
        atomicWrite: async (key, value) => Boolean(stored.set(key, value)),
        atomicDelete: async (key) => stored.delete(key) || true,
      },
    }),
    transfers: new ImageTransferService({ ...options, images: new ImageLibraryService() }),
    waker: { wake: () => false, resolveAndRememberMac: async () => null },
    ownRequests: new OwnRequests(),
    diagnosticsOf: () => probingOnly(lan, options.limits),
  }

  return {
    services,
    stored,
    logged,
    /** A connection, and all that it has told. */
    connection(connectionOptions: TvConnectionOptions = {}) {
      const events: TvConnectionEvent[] = []
      const connection = new SimpleTvConnection(services, {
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
          if (!(await connection.waitUntilAuthorized(5000))) throw new Error(`${tv.ip} did not let us in`)
          return connection
        },
      }
    },
  }
}

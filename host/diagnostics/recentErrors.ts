import type { ErrorLogService, GeneralErrorEntry, TvConnectionErrorEntry } from '../storage/errorLogService'
import type { TvDiagnosticInfo } from '../tv/connection/diagnostics/connectionDiagnostics'

const MOST = 8
const DAYS = 3

type Log = Pick<ErrorLogService, 'getRecentErrors'>

/** An entry of a log file. Any field may be missing, because the file isn't checked. */
type Entry = Partial<Omit<TvConnectionErrorEntry, 'tv' | 'context'>> &
  Partial<Omit<GeneralErrorEntry, 'context'>> & {
    tv?: Partial<TvConnectionErrorEntry['tv']>
    context?: { scope?: string; connectionState?: string; deviceInfo?: Partial<TvDiagnosticInfo> }
  }

const readLatest = (log: Log, kind: 'tv-connection-errors' | 'general-errors') =>
  (log.getRecentErrors(kind, MOST, DAYS) as (Entry | null)[]).map((entry) => entry ?? {})

/** The latest errors of TV connections, oldest first. */
export function readTvErrors(log: Log) {
  return readLatest(log, 'tv-connection-errors').map(
    ({ timestamp, errorType, errorMessage, message, tv, context }) => ({
      timestamp: timestamp ?? null,
      errorType: errorType ?? null,
      errorMessage: errorMessage ?? message ?? null,
      tv: { name: tv?.name ?? null, ip: tv?.ip ?? null, model: tv?.model ?? null },
      httpReachable: context?.deviceInfo?.httpConnectivity?.reachable ?? null,
      connectionState: context?.deviceInfo?.currentConnectionState ?? context?.connectionState ?? null,
    }),
  )
}

/** The latest entries of the general error log, oldest first. */
export function readAppErrors(log: Log) {
  return readLatest(log, 'general-errors').map(({ timestamp, message, errorMessage, context }) => ({
    timestamp: timestamp ?? null,
    message: message ?? errorMessage ?? null,
    scope: context?.scope ?? null,
  }))
}

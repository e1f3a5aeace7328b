import type { TvRecord } from '../../shared/bridge/tv'
import type { TvKey } from '../../shared/tvKeys'
import type { Host } from '../host'

export const tvRecordIfConnected = ({ pool }: Pick<Host, 'pool'>, tvKey: TvKey): TvRecord | null =>
  pool.getConnectionIfReady(tvKey)?.tv ?? null

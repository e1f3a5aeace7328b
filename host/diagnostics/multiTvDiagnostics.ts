import { readFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { Desktop } from '../../platform/desktop'
import type { Wall } from '../../shared/bridge/settings'
import { tvNameOf } from '../../shared/tvName'
import type { TvConnection } from '../tv/connection/tvConnection'
import type { TvConnectionPool } from '../tv/connection/tvConnectionPool'

/** A finished send, as diagnostic reports list it. */
export interface ReportedSend {
  at: string
  via: string
  tvName: string
  ok: boolean
  duplicate: boolean
  error: string | null
  seconds: number | null
}

export interface EndedSend {
  via: 'Send to' | 'Wall'
  tvName: string | null | undefined
  ok: boolean
  duplicate?: boolean
  error?: string | null
  /** When the send began, in milliseconds since the epoch. */
  startedAt?: number
}

export interface MultiTvSources {
  pool: {
    diagnostics: TvConnectionPool['diagnostics']
    connectedTv: Pick<TvConnection, 'currentTv' | 'connectionState'> | null
  } | null
  walls(): Wall[]
}

export type MultiTvSnapshot = ReturnType<MultiTvDiagnostics['snapshot']>

const MAX_SENDS = 15
const LONGEST_ERROR = 140
const LONGEST_LABEL = 60

/** Remembers the latest sends, and describes them together with all TVs and walls for diagnostic reports. */
export class MultiTvDiagnostics {
  /** The latest finished sends, newest first. */
  readonly recentSends: ReportedSend[] = []
  private readonly startedAt: number
  private readonly label: string | null
  private getSources: () => MultiTvSources = () => ({ pool: null, walls: () => [] })

  constructor(
    private readonly desktop: Pick<Desktop, 'paths' | 'version' | 'osRelease'>,
    private readonly now: () => number = Date.now,
  ) {
    this.startedAt = now()
    this.label = readLabel(join(desktop.paths.app, 'test-build.json'))
  }

  /** Sets the function from which each snapshot gets the TV connections and the walls. */
  setSources(getSources: () => MultiTvSources): void {
    this.getSources = getSources
  }

  recordSend({ via, tvName, ok, duplicate = false, error, startedAt }: EndedSend): void {
    const now = this.now()
    this.recentSends.unshift({
      at: new Date(now).toISOString(),
      via,
      tvName: tvName || 'TV',
      ok,
      duplicate,
      error: error ? error.slice(0, LONGEST_ERROR) : null,
      seconds: startedAt ? Math.round((now - startedAt) / 100) / 10 : null,
    })
    this.recentSends.length = Math.min(this.recentSends.length, MAX_SENDS)
  }

  snapshot() {
    const { pool, walls } = this.getSources()
    const tv = pool?.connectedTv?.currentTv
    const tvs = pool?.diagnostics() ?? []
    return {
      label: this.label,
      appVersion: this.desktop.version,
      /**
       * The release of the operating system, also on Windows and Linux. The field has kept the name that it had in
       * earlier reports.
       */
      macOS: this.desktop.osRelease,
      hostname: hostname(),
      upForMs: this.now() - this.startedAt,
      mainConnection: {
        tv: tv ? tvNameOf(tv) : null,
        state: pool?.connectedTv?.connectionState ?? 'disconnected',
      },
      tvs,
      walls: walls().map(({ name, panels }) => ({
        name,
        tvs: panels.map(({ tvKey, orientation, sizeInches }) => {
          const tvName = tvs.find((row) => row.tvKey === tvKey)?.name ?? 'removed TV'
          return `${tvName} (${orientation}, ${sizeInches}")`
        }),
      })),
      recentSends: [...this.recentSends],
    }
  }
}

/**
 * Reads the label that the developers give to a build for testers. Null if the file is missing, can't be read or has no
 * label.
 */
function readLabel(path: string): string | null {
  try {
    const { label } = JSON.parse(readFileSync(path, 'utf8')) as { label?: unknown }
    return typeof label === 'string' ? label.trim().slice(0, LONGEST_LABEL) || null : null
  } catch {
    return null
  }
}

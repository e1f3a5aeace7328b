import type { TvPoolDiagnostics } from '../tv/connection/tvConnectionPool'
import type { MultiTvSnapshot, ReportedSend } from './multiTvDiagnostics'

const SHOWN_SENDS = 8

/** Formats all TVs, all walls and the newest sends as lines of text for the developers' chat. */
export function formatMultiTvLines({ tvs, walls, recentSends }: MultiTvSnapshot) {
  return {
    tvLines: tvs.length > 0 ? tvs.map(tvLine) : ['No TVs connected through the pool'],
    wallLines:
      walls.length > 0
        ? walls.map((wall) => `*${wall.name}*: ${wall.tvs.join(' · ') || 'no TVs'}`)
        : ['No walls'],
    sendLines: recentSends.length > 0 ? recentSends.slice(0, SHOWN_SENDS).map(sendLine) : ['No sends yet'],
  }
}

function tvLine(tv: TvPoolDiagnostics): string {
  const { name, ip, model, orientation, state, connects, drops, lastError } = tv
  const about = [ip, model, orientation ?? '?'].filter(Boolean).join(', ')
  const uptime = tv.trackedForMs > 0 ? Math.round((tv.totalConnectedMs / tv.trackedForMs) * 100) : 0
  const facts = [`${uptime}% up`, `${connects} connects, ${drops} drops`]
  if (lastError) facts.push(`last error: ${lastError}`)
  return `${stateDot(state)} *${name}* (${about}): ${[stateText(tv), ...facts].join(' · ')}`
}

function stateDot(state: TvPoolDiagnostics['state']): string {
  if (state === 'authorized') return '🟢'
  return state === 'disconnected' || state === 'error' ? '🔴' : '🟡'
}

function stateText({ state, connectedForMs, retryingInMs }: TvPoolDiagnostics): string {
  if (state === 'authorized') return `connected ${duration(connectedForMs)}`
  return retryingInMs ? `${state}, retrying in ${Math.round(retryingInMs / 1000)}s` : state
}

function duration(ms: number): string {
  const minutes = Math.round(ms / 60_000)
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

function sendLine({ at, via, tvName, seconds, ...send }: ReportedSend): string {
  const time = seconds === null ? '' : `, ${seconds}s`
  return `\`${at.slice(11, 19)}\` ${via} → ${tvName}: ${outcomeText(send)}${time}`
}

function outcomeText({ ok, duplicate, error }: Pick<ReportedSend, 'ok' | 'duplicate' | 'error'>): string {
  if (ok) return duplicate ? 'already there' : 'ok'
  return error ? `FAILED (${error})` : 'FAILED'
}

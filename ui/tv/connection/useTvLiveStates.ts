import { useCallback, useSyncExternalStore } from 'react'
import type { PooledTvArt, TvConnectionState } from '../../../shared/bridge/tv'
import { hostBridge } from '../../bridge'
import type { WindowTv } from '../../window/savedTvs'
import { availabilityOf, type TvAvailability } from './tvAvailability'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'

/**
 * What the host has reported about a TV: the state of its connection, and the piece that it shows. Fields are missing
 * until they are reported.
 */
export interface TvLiveState extends Partial<PooledTvArt> {
  state?: TvConnectionState
}

export type TvLiveStates = Readonly<Record<TvKey, TvLiveState>>

/**
 * The value until the host's first answer or event. If there are no TVs, the value is an empty object after the answer,
 * too. So use `===` to check whether the host has reported anything.
 */
const notHeardYet: TvLiveStates = {}

const moreAttempts = 3
const retryAfterMs = 2500

/**
 * Shares one subscription to the host's connection pool between all components, and one request for each TV's current
 * piece. TVs are only asked for their pieces while a component shows them.
 */
class PoolWatch {
  all = notHeardYet
  /**
   * Like `all`, but without the pieces that the TVs show. So components that show only connection states aren't
   * rendered again for each new piece.
   */
  statesOnly = notHeardYet
  private readonly watchers = new Map<() => void, { withArt: boolean }>()
  private readonly requests = new Map<TvKey, { timer?: number }>()
  private stops: (() => void)[] = []

  watch(listener: () => void, withArt: boolean): () => void {
    const wantedArt = this.wantsArt
    this.watchers.set(listener, { withArt })
    if (this.watchers.size === 1) this.start()
    else if (withArt && !wantedArt) this.readArtOfConnected()
    return () => {
      this.watchers.delete(listener)
      if (this.watchers.size === 0) this.stop()
    }
  }

  private get wantsArt(): boolean {
    return [...this.watchers.values()].some(({ withArt }) => withArt)
  }

  private start() {
    const { walls } = hostBridge
    const heard = new Set<TvKey>()
    this.stops = [
      walls.onTvState(({ tvKey, state }) => {
        heard.add(tvKey)
        if (state === 'removed') this.removeTv(tvKey)
        else this.updateTv(tvKey, { state })
      }),
      walls.onArtChanged(({ tvKey }) => this.readArt(tvKey)),
      () => document.removeEventListener('visibilitychange', this.readArtOfConnected),
    ]
    // While the window is hidden, the TVs aren't asked for their pieces. The missed requests are made when the window
    // becomes visible again.
    document.addEventListener('visibilitychange', this.readArtOfConnected)
    const stops = this.stops
    void walls
      .getStatus()
      .catch(() => [])
      .then((tvs) => {
        if (stops !== this.stops) return
        this.all = { ...this.all }
        this.statesOnly = { ...this.statesOnly }
        // Skips TVs whose state is already known from an event, because the event is newer than this answer.
        for (const { tvKey, state } of tvs) if (!heard.has(tvKey)) this.updateTv(tvKey, { state })
        this.notifyWatchers()
        this.readArtOfConnected()
      })
  }

  private stop() {
    for (const stop of this.stops) stop()
    this.stops = []
    for (const { timer } of this.requests.values()) window.clearTimeout(timer)
    this.requests.clear()
    this.all = this.statesOnly = notHeardYet
  }

  private readonly readArtOfConnected = () => {
    for (const [tvKey, { state }] of Object.entries(this.all)) {
      if (state === 'authorized' && !this.requests.has(tvKey)) this.readArt(tvKey)
    }
  }

  private readArt(tvKey: TvKey, attempt = 0) {
    window.clearTimeout(this.requests.get(tvKey)?.timer)
    this.requests.delete(tvKey)
    if (!this.wantsArt || document.hidden) return
    const request: { timer?: number } = {}
    this.requests.set(tvKey, request)
    hostBridge.walls.getCurrentArt(tvKey).then(
      (art) => {
        if (!art || this.requests.get(tvKey) !== request) return
        this.updateTv(tvKey, art)
        if (art.contentId && !art.thumbnail && attempt < moreAttempts) {
          request.timer = window.setTimeout(() => this.readArt(tvKey, attempt + 1), retryAfterMs)
        }
      },
      () => {},
    )
  }

  private updateTv(tvKey: TvKey, news: TvLiveState) {
    this.all = { ...this.all, [tvKey]: { ...this.all[tvKey], ...news } }
    if (news.state && this.statesOnly[tvKey]?.state !== news.state) {
      this.statesOnly = { ...this.statesOnly, [tvKey]: { state: news.state } }
    }
    this.notifyWatchers()
  }

  private removeTv(tvKey: TvKey) {
    window.clearTimeout(this.requests.get(tvKey)?.timer)
    this.requests.delete(tvKey)
    const { [tvKey]: _gone, ...all } = this.all
    const { [tvKey]: _state, ...statesOnly } = this.statesOnly
    Object.assign(this, { all, statesOnly })
    this.notifyWatchers()
  }

  private notifyWatchers() {
    for (const listener of [...this.watchers.keys()]) listener()
  }
}

const pool = new PoolWatch()
const readAll = () => pool.all
const readStates = () => pool.statesOnly

/**
 * The connection state of each TV in the pool, by the TV's key. Unless `withArt` is false, also the piece that each TV
 * shows.
 */
export function useTvLiveStates({ withArt = true } = {}): TvLiveStates {
  const watch = useCallback((listener: () => void) => pool.watch(listener, withArt), [withArt])
  return useSyncExternalStore(watch, withArt ? readAll : readStates)
}

/**
 * Resolves when the window shows these pieces as the current art of the TVs, which happens some seconds after the TVs
 * have changed. Resolves after `longestMs` in any case, because a TV may have got other art in the meantime.
 */
export function waitUntilTvsShow(pieces: ReadonlyMap<TvKey, string>, longestMs: number): Promise<void> {
  const areShown = () =>
    [...pieces].every(([tvKey, contentId]) => {
      const live = pool.all[tvKey]
      return live?.contentId === contentId && live.thumbnail
    })
  return new Promise((resolve) => {
    const end = () => {
      stop()
      window.clearTimeout(timer)
      resolve()
    }
    const timer = window.setTimeout(end, longestMs)
    const stop = pool.watch(() => areShown() && end(), true)
    if (areShown()) end()
  })
}

/** The state of the connection to one TV. Null until the host's first answer or event. */
export function useTvAvailability(tv: WindowTv): TvAvailability | null {
  const states = useTvLiveStates({ withArt: false })
  return states === notHeardYet ? null : availabilityOf(states[tvKeyOf(tv) ?? '']?.state)
}

import type { Artwork } from '../../../shared/artwork'
import { appendUniqueById } from '../../window/appendUniqueById'
import { sourceSearches, searchedTogether } from './sourceSearches'
import { allArtSources, type ArtSource } from '../../../shared/artwork/artSources'

interface SourceState {
  images: readonly Artwork[]
  /** The position at which the next page starts. Null after the last page. */
  next: number | null
  isAsking: boolean
  /** Whether the last request for a page has failed. */
  hasFailed: boolean
  /** True while `images` are still those of an earlier search. */
  isStale: boolean
}

export interface ArtSearchState {
  query: string
  sources: Readonly<Record<ArtSource, SourceState>>
}

const emptySourceState = (source: ArtSource): SourceState => ({
  images: [],
  next: sourceSearches[source].first,
  isAsking: false,
  hasFailed: false,
  isStale: false,
})

const mapAllSources = (state: (source: ArtSource) => SourceState) =>
  Object.fromEntries(allArtSources.map((source) => [source, state(source)])) as ArtSearchState['sources']

/**
 * The pause before a source is asked again after a failure. It doubles with each further failure, up to
 * `longestPauseMs`.
 */
const firstPauseMs = 10_000
const longestPauseMs = 300_000

/**
 * Searches several art sources at the same time. Each answer is shown as soon as it arrives. A new search cancels the
 * running requests of the previous one.
 */
export class ArtSearch {
  state: ArtSearchState = { query: '', sources: mapAllSources(emptySourceState) }
  private readonly listeners = new Set<() => void>()
  private readonly pauseTimers = new Map<ArtSource, number>()
  private readonly nextPauseMs = new Map<ArtSource, number>()
  private searchedSources: readonly ArtSource[] = searchedTogether
  private requests = new AbortController()
  private cancelTimer: number | undefined

  /** When the last listener unsubscribes, the search stops. */
  subscribe = (listener: () => void): (() => void) => {
    clearTimeout(this.cancelTimer)
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
      // Stops the search only after a delay, because React can unmount a screen and mount it again at once.
      this.cancelTimer = window.setTimeout(() => this.listeners.size === 0 && this.cancelRequests())
    }
  }

  read = () => this.state

  /**
   * Searches the source `only`. Without it, searches all sources in `searchedTogether`. Never rejects: sources that
   * fail are asked again after a pause.
   */
  search = async (query: string, only: ArtSource | null = null): Promise<void> => {
    this.cancelRequests()
    this.searchedSources = only ? [only] : searchedTogether
    const sources = mapAllSources((source) => {
      const { images } = this.state.sources[source]
      return { ...emptySourceState(source), images, isStale: images.length > 0 }
    })
    this.updateAndNotify({ query, sources })
    await Promise.all(this.searchedSources.map((source) => this.loadPage(source)))
  }

  reset = () => {
    this.cancelRequests()
    this.updateAndNotify({ query: '', sources: mapAllSources(emptySourceState) })
  }

  /**
   * Loads the next page of a source, or repeats a request that has failed. Does nothing while a page is loading, after
   * the last page, and during the pause after a failure.
   */
  loadNextPage = async (source: ArtSource): Promise<void> => {
    const { query, sources } = this.state
    const { isAsking, next } = sources[source]
    if (query && !isAsking && next !== null && !this.pauseTimers.has(source)) await this.loadPage(source)
  }

  private async loadPage(source: ArtSource): Promise<void> {
    const { ask, read, first } = sourceSearches[source]
    const { signal } = this.requests
    const from = this.state.sources[source].next ?? first
    this.updateSource(source, { isAsking: true })
    try {
      const answer = await ask(this.state.query, from, signal)
      if (signal.aborted) return
      if (typeof answer !== 'object' || answer === null) throw new Error('The answer holds no list')
      const { images, next } = read(answer, from)
      this.nextPauseMs.delete(source)
      this.removeStaleResults()
      const before = this.state.sources[source].images
      this.updateSource(source, {
        images: appendUniqueById(before, images),
        next,
        isAsking: false,
        hasFailed: false,
      })
    } catch {
      if (signal.aborted) return
      this.updateSource(source, { isAsking: false, hasFailed: true })
      if (this.searchedSources.every((one) => this.state.sources[one].hasFailed)) this.removeStaleResults()
      this.pauseAfterFailure(source, from === first)
    }
  }

  /**
   * Pauses a source after a failure, but not longer than until the network is back. After the pause, the first page is
   * requested again automatically, a later page only when the user scrolls to it.
   */
  private pauseAfterFailure(source: ArtSource, isFirst: boolean): void {
    const pauseMs = this.nextPauseMs.get(source) ?? firstPauseMs
    this.nextPauseMs.set(source, Math.min(longestPauseMs, 2 * pauseMs))
    const waiting = new AbortController()
    const end = () => {
      waiting.abort()
      clearTimeout(timer)
      this.pauseTimers.delete(source)
      if (isFirst) void this.loadPage(source)
    }
    const timer = window.setTimeout(end, pauseMs)
    this.pauseTimers.set(source, timer)
    const endAtOnce = () => {
      this.nextPauseMs.delete(source)
      end()
    }
    const signal = AbortSignal.any([waiting.signal, this.requests.signal])
    window.addEventListener('online', endAtOnce, { signal })
  }

  /** Removes the results of the earlier search, once a source has answered the new search or all have failed. */
  private removeStaleResults(): void {
    if (!allArtSources.some((source) => this.state.sources[source].isStale)) return
    const sources = mapAllSources((source) => {
      const state = this.state.sources[source]
      return state.isStale ? { ...state, images: [], isStale: false } : state
    })
    this.updateAndNotify({ sources })
  }

  private cancelRequests(): void {
    this.requests.abort()
    this.requests = new AbortController()
    for (const timer of this.pauseTimers.values()) clearTimeout(timer)
    this.pauseTimers.clear()
    this.nextPauseMs.clear()
  }

  private updateSource(source: ArtSource, news: Partial<SourceState>): void {
    const { sources } = this.state
    this.updateAndNotify({ sources: { ...sources, [source]: { ...sources[source], ...news } } })
  }

  private updateAndNotify(news: Partial<ArtSearchState>): void {
    this.state = { ...this.state, ...news }
    for (const listener of this.listeners) listener()
  }
}

import { action, thunk, type Action, type Thunk } from 'easy-peasy'
import { communityApi } from '../../window/clients/communityApi'
import { userCollectionsApi, type CollectionAnswer } from '../../collections/userCollectionsApi'
import { appendUniqueById } from '../../window/appendUniqueById'
import { normalizeCommunityCard, type CommunityCard } from './communityRecords'
import { toUserMessage } from '../../window/toUserMessage'
import type { StoreModel } from '../../storeModel'

type CommunityListName = 'staff' | 'trending' | 'search'

export interface CommunityListState {
  items: CommunityCard[]
  isLoading: boolean
  error: string | null
  /** The position in the server's list at which the next page starts. */
  offset: number
  total: number | null
  hasMore: boolean
  /**
   * The time of the last answer, in milliseconds. Null before the first answer, and after `invalidateLists` has marked
   * the list as outdated.
   */
  loadedAt: number | null
}

interface ListRequest {
  sort?: string
  /** Loads the list from the start. A list whose `loadedAt` is null is always loaded from the start. */
  reset?: boolean
  search?: string
}

type Operation<Payload, Result> = Thunk<Community, Payload, undefined, StoreModel, Promise<Result>>

export interface Community {
  lists: Record<CommunityListName, CommunityListState>
  setList: Action<Community, { sort: string } & Partial<CommunityListState>>
  patchItem: Action<Community, { id: CommunityCard['id']; delta: Partial<CommunityCard> }>
  removeItem: Action<Community, CommunityCard['id']>
  invalidateLists: Action<Community>
  /**
   * Loads the next page if there is one. With `reset`, loads the first page. Returns all loaded cards of the list.
   * Never rejects: the list's `error` says if loading has failed.
   */
  loadList: Operation<ListRequest, CommunityCard[]>
  /**
   * Saves a copy of a published collection in the user's own collections. Returns an empty answer if the copy was
   * saved, but the server's answer was lost.
   */
  saveCommunityCollection: Operation<string, CollectionAnswer>
}

const pageSize = 20

const emptyList = (): CommunityListState => ({
  items: [],
  isLoading: false,
  error: null,
  offset: 0,
  total: null,
  hasMore: true,
  loadedAt: null,
})

export function createCommunityState(): Community {
  /** If a list's number has changed since a request was sent, the answer to the request is ignored. */
  const turns = { staff: 0, trending: 0, search: 0 }
  let searched: string | undefined
  const isListName = (name: string | undefined): name is CommunityListName =>
    name !== undefined && Object.hasOwn(turns, name)

  return {
    lists: { staff: emptyList(), trending: emptyList(), search: emptyList() },

    setList: action(({ lists }, { sort, ...fields }) => {
      if (isListName(sort)) Object.assign(lists[sort], fields)
    }),
    patchItem: action(({ lists }, { id, delta }) => {
      for (const { items } of Object.values(lists)) {
        for (const card of items) if (card.id === id) Object.assign(card, delta)
      }
    }),
    removeItem: action(({ lists }, id) => {
      for (const list of Object.values(lists)) {
        const items = list.items.filter((card) => card.id !== id)
        // The server's list has one card less now, too, so the next page starts one card earlier.
        if (items.length < list.items.length) list.offset = Math.max(0, list.offset - 1)
        list.items = items
      }
    }),
    invalidateLists: action(({ lists }) => {
      for (const list of Object.values(lists))
        Object.assign(list, { loadedAt: null, hasMore: true, offset: 0 })
      // Ignores the answers to running requests for these two lists, because they may be outdated already. A running
      // search still needs its answer, because it isn't repeated.
      for (const name of ['staff', 'trending'] as const) {
        turns[name]++
        lists[name].isLoading = false
      }
    }),

    loadList: thunk(async (actions, { sort = 'trending', reset = false, search }, { getState }) => {
      const name = search ? 'search' : sort
      if (!isListName(name)) return []
      const list = () => getState().lists[name]
      const { offset: next, isLoading, hasMore, loadedAt } = list()
      if (!reset && (isLoading || !hasMore)) return list().items

      // After `invalidateLists`, the list is loaded from the start, because cards could be missing between its old
      // pages and the next page.
      const isAnew = reset || loadedAt === null
      const turn = isAnew ? ++turns[name] : turns[name]
      const offset = isAnew ? 0 : next
      actions.setList({ sort: name, isLoading: true, error: null })
      if (search && search !== searched) {
        searched = search
        actions.setList({ sort: name, items: [], hasMore: true, loadedAt: null })
      }
      const fields = await communityApi
        .getCommunityCollections({ sort, limit: pageSize, offset, q: search })
        .then(({ collections, pagination }): Partial<CommunityListState> => {
          const before = list().items
          const cards = (collections ?? []).map(normalizeCommunityCard)
          const items = appendUniqueById(before, cards, { reset: isAnew })
          const hasGrown = items.length > (isAnew ? 0 : before.length)
          return {
            items,
            offset: offset + cards.length,
            total: typeof pagination?.total === 'number' ? pagination.total : null,
            hasMore: hasGrown && Boolean(pagination?.hasMore ?? cards.length === pageSize),
            loadedAt: Date.now(),
          }
        })
        .catch((error: unknown) => ({ error: toUserMessage(error, 'Failed to load community collections') }))
      if (turn === turns[name]) actions.setList({ sort: name, ...fields, isLoading: false })
      return list().items
    }),

    saveCommunityCollection: thunk(async (actions, id, { getState, getStoreActions }) => {
      const answer = await userCollectionsApi.saveCommunityCollection(id).catch(async (error: unknown) => {
        // The request may have succeeded, and only its answer was lost. So checks whether the account has saved the
        // user's copy of this collection.
        const published = await communityApi.getCommunityCollection(id).catch(() => null)
        if (!published?.viewer?.has_saved) throw error
        return {} as CollectionAnswer
      })
      const { staff, trending, search } = getState().lists
      const card = [staff, trending, search].flatMap(({ items }) => items).find((one) => one.id === id)
      if (card) actions.patchItem({ id, delta: { saveCount: card.saveCount + 1 } })
      // The reload isn't awaited, because the copy is already saved and loading many collections takes long.
      void getStoreActions()
        .userCollections.loadUserCollections()
        .catch((error: unknown) => console.warn('Could not load the collections:', error))
      return answer
    }),
  }
}

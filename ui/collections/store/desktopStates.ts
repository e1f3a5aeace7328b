import { thunk } from 'easy-peasy'
import type { CollectionState } from '../../../shared/bridge/library'
import { hostBridge } from '../../bridge'
import type { UserCollections } from './userCollections'

const newest = new Map<string, { turn: number; state: CollectionState }>()
let lastTurn = 0

/**
 * Reads the library's data about the collections with these ids. If a later request has been answered first, returns
 * the data from that answer, so that a photo that was just added doesn't disappear.
 */
export async function readDesktopStates(ids: string[]): Promise<Record<string, CollectionState>> {
  if (ids.length === 0) return {}
  const turn = ++lastTurn
  const answer = await hostBridge.collections.getDesktopStates(ids)
  for (const [id, state] of Object.entries(answer)) {
    if ((newest.get(id)?.turn ?? 0) < turn) newest.set(id, { turn, state })
  }
  return Object.fromEntries(Object.keys(answer).map((id) => [id, newest.get(id)!.state]))
}

export const refreshCollectionDesktopState: UserCollections['refreshCollectionDesktopState'] = thunk(
  async (actions, id) => {
    try {
      const desktopState = id ? (await readDesktopStates([id]))[id] : null
      if (desktopState) actions.mergeDesktopState({ collectionId: id, desktopState })
      return desktopState ?? null
    } catch (error) {
      console.error('Error refreshing desktop collection state:', error)
      return null
    }
  },
)

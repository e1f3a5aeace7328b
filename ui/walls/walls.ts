import { action, thunk, type Action, type Thunk } from 'easy-peasy'
import type { Wall } from '../../shared/bridge/settings'
import { hostBridge } from '../bridge'
import type { StoreModel } from '../storeModel'

type Operation<Payload = void> = Thunk<Walls, Payload, undefined, StoreModel, Promise<void>>

export interface Walls {
  items: Wall[]
  /**
   * False until the first attempt to load the walls has ended. An empty list before that doesn't mean that there are no
   * walls.
   */
  isLoaded: boolean
  setItems: Action<Walls, Wall[]>
  load: Operation
  /**
   * Saves the whole list. The window shows the given list at once, and later the one that the host has stored, which
   * can include changes made elsewhere. Never throws: if saving fails, the next call saves these changes, too.
   */
  save: Operation<Wall[]>
}

export function createWallsState(): Walls {
  let latest = 0
  // The list before the first change that couldn't be saved. From this list, the next save can tell the host about all
  // changes since then. Null if there is no such change.
  let unsavedSince: Wall[] | null = null

  return {
    items: [],
    isLoaded: false,

    setItems: action((state, items) => {
      state.items = Array.isArray(items) ? items : []
      state.isLoaded = true
    }),

    load: thunk(async (actions, _, { getState }) => {
      const turn = ++latest
      try {
        const { walls } = await hostBridge.settings.get()
        if (turn !== latest) return
        actions.setItems(walls)
        unsavedSince = null
      } catch (error) {
        console.error('Failed to load walls:', error)
        actions.setItems(getState().items)
      }
    }),

    save: thunk(async (actions, items, { getState }) => {
      const turn = ++latest
      const seen = unsavedSince ?? getState().items
      unsavedSince = null
      actions.setItems(items)
      try {
        const { walls } = await hostBridge.settings.replaceWalls(items, seen)
        if (Array.isArray(walls) && turn === latest) actions.setItems(walls)
      } catch (error) {
        unsavedSince ??= seen
        console.error('Failed to save walls:', error)
      }
    }),
  }
}

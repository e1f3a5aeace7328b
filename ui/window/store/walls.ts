import { action, thunk, type Action, type Thunk } from 'easy-peasy'
import type { Wall } from '../../../shared/bridge/settings'
import { hostBridge } from '../../bridge'
import type { StoreModel } from './storeModel'

type Operation<Payload = void> = Thunk<Walls, Payload, undefined, StoreModel, Promise<void>>

export interface Walls {
  items: Wall[]
  /** False until a list has been set. */
  isLoaded: boolean
  setItems: Action<Walls, Wall[]>
  load: Operation
  /** Takes the whole list. It is shown at once, then as the host has stored it. */
  save: Operation<Wall[]>
}

export function walls(): Walls {
  // Until the shown list holds the host's walls, storing it as it is would delete them.
  let holdsHostWalls = false
  let latest = 0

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
        const items = hostBridge ? (await hostBridge.settings.get()).walls : getState().items
        if (turn !== latest) return
        actions.setItems(items)
        holdsHostWalls = true
      } catch (error) {
        console.error('Failed to load walls:', error)
        actions.setItems(getState().items)
      }
    }),

    save: thunk(async (actions, given) => {
      const turn = ++latest
      actions.setItems(given)
      if (!hostBridge) return
      try {
        let items = given
        if (!holdsHostWalls) {
          const { walls } = await hostBridge.settings.get()
          items = [...walls.filter((wall) => !given.some(({ id }) => id === wall.id)), ...given]
          if (turn === latest) {
            actions.setItems(items)
            holdsHostWalls = true
          }
        }
        const { walls } = await hostBridge.settings.replaceWalls(items)
        if (Array.isArray(walls) && turn === latest) actions.setItems(walls)
      } catch (error) {
        console.error('Failed to save walls:', error)
      }
    }),
  }
}

import type { MouseEvent } from 'react'
import type { Wall } from '../../shared/bridge/settings'
import { useStoreActions, useStoreState } from '../appStore'
import { useGo } from '../window/history/navigation'
import { wallPath } from './wallPath'

/** Returns a function that creates a wall without TVs and opens its editor. Call it with the click of a button. */
export function useCreateWall(): (click: MouseEvent) => Promise<void> {
  const walls = useStoreState((state) => state.walls.items)
  const saveWalls = useStoreActions((actions) => actions.walls.save)
  const go = useGo()
  return async ({ detail }) => {
    // Ignores the second click of a double-click.
    if (detail > 1) return
    const wall: Wall = {
      id: crypto.randomUUID(),
      name: walls.length === 0 ? 'Wall' : `Wall ${walls.length + 1}`,
      gapCm: 5,
      bezel: 'gray',
      panels: [],
    }
    await saveWalls([...walls, wall])
    go(`${wallPath(wall)}/edit`)
  }
}

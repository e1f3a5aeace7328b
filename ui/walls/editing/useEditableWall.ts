import { useCallback, useEffect, useMemo, useState } from 'react'
import type { Wall } from '../../../shared/bridge/settings'
import { respacePanels } from '../../../shared/walls/respacePanels'
import { arePanelsTooClose } from '../../../shared/walls/wallGeometry'
import { useStore, useStoreActions, useStoreState } from '../../appStore'

/**
 * A stored wall, combined with changes that the user is still typing or dragging. If the stored wall changes in the
 * meantime, these unsaved changes are kept. `change` saves at once. TVs that are too close to each other are moved
 * apart, which is saved at once, too.
 */
export function useEditableWall(wallId: string) {
  const store = useStore()
  const saveAll = useStoreActions((actions) => actions.walls.save)
  const stored = useStoreState((state) => state.walls.items.find(({ id }) => id === wallId))
  const [name, setName] = useState<string | null>(null)
  const [gapCm, setGap] = useState<number | null>(null)

  const change = useCallback(
    (edit: (wall: Wall) => Wall) => {
      const { items } = store.getState().walls
      void saveAll(items.map((wall) => (wall.id === wallId ? edit(wall) : wall)))
    },
    [store, saveAll, wallId],
  )

  // Moves TVs apart if they are too close. That happens when users place TVs freely, and on walls from older versions,
  // which ignored the bezels.
  useEffect(() => {
    if (!stored || !arePanelsTooClose(stored.panels)) return
    const panels = respacePanels(stored)
    if (!arePanelsTooClose(panels)) change((wall) => ({ ...wall, panels }))
  }, [stored, change])

  const wall = useMemo(
    () =>
      stored && {
        ...stored,
        name: name ?? stored.name,
        ...(gapCm !== null && { gapCm, panels: respacePanels(stored, gapCm) }),
      },
    [stored, name, gapCm],
  )

  return {
    wall,
    change,
    typeName: setName,
    saveName() {
      if (name === null) return
      change((wall) => ({ ...wall, name: name.trim() || 'Wall' }))
      setName(null)
    },
    isChangingGap: gapCm !== null,
    changeGap: setGap,
    saveGap() {
      if (gapCm === null) return
      change((wall) => ({ ...wall, gapCm, panels: respacePanels(wall, gapCm) }))
      setGap(null)
    },
  }
}

export type EditableWall = ReturnType<typeof useEditableWall>

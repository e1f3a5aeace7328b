import { useEffect } from 'react'
import { LayoutGrid, Pencil, Star, StarOff, Trash2 } from 'lucide-react'
import type { Wall } from '../../../shared/bridge/settings'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'
import { Menu, type MenuItem } from '../../parts/Menu'
import { usePrimaryTvChoice } from '../../tv/usePrimaryTvChoice'
import { useRemoveTv } from '../../tv/useRemoveTv'
import { wallPath } from '../../walls/wallPath'
import { useGo, useReadLocation } from '../../window/history/navigation'
import { tvScreenPath, type WindowTv } from '../../window/savedTvs'
import { isAtOrBelow } from './SidebarRow'

export type SidebarMenuPlace = { x: number; y: number } & (
  { tv: WindowTv; wall?: undefined } | { wall: Wall; tv?: undefined }
)

/** The context menu of a TV or a wall in the sidebar. */
export function TvOrWallContextMenu({
  tvOrWallAtPoint,
  onClose,
}: {
  tvOrWallAtPoint: SidebarMenuPlace | null
  onClose(): void
}) {
  const tvItems = useTvItems(tvOrWallAtPoint?.tv)
  const wallItems = useWallItems(tvOrWallAtPoint?.wall)

  useEffect(() => {
    if (!tvOrWallAtPoint) return
    window.addEventListener('scroll', onClose, true)
    return () => window.removeEventListener('scroll', onClose, true)
  }, [tvOrWallAtPoint, onClose])

  return (
    <Menu
      isOpen={tvOrWallAtPoint !== null}
      anchor={tvOrWallAtPoint ?? { x: 0, y: 0 }}
      items={tvOrWallAtPoint?.wall ? wallItems : tvItems}
      onClose={onClose}
    />
  )
}

function useTvItems(tv: WindowTv | undefined): MenuItem[] {
  const go = useGo()
  const readPlace = useReadLocation()
  const { primaryKey, savePrimary } = usePrimaryTvChoice()
  const removeTv = useRemoveTv((removed) => isAtOrBelow(tvScreenPath(removed), readPlace()))
  if (!tv) return []
  const isPrimary = tvKeyOf(tv) === primaryKey

  return [
    {
      key: 'primary',
      label: isPrimary ? 'Remove as Primary' : 'Make Primary',
      icon: isPrimary ? <StarOff /> : <Star />,
      onClick: () => savePrimary(isPrimary ? null : tvKeyOf(tv)),
    },
    {
      key: 'rename',
      label: 'Rename TV…',
      icon: <Pencil />,
      onClick: () => go(tvScreenPath(tv), { state: { renameTv: Date.now() } }),
    },
    {
      key: 'remove',
      label: 'Remove TV',
      icon: <Trash2 />,
      danger: true,
      separatorBefore: true,
      onClick: () => removeTv(tv, tvNameOf(tv)),
    },
  ]
}

function useWallItems(wall: Wall | undefined): MenuItem[] {
  const go = useGo()
  if (!wall) return []
  const path = wallPath(wall)
  return [
    {
      key: 'rename',
      label: 'Rename Wall…',
      icon: <Pencil />,
      onClick: () => go(path, { state: { renameWall: Date.now() } }),
    },
    { key: 'edit', label: 'Edit Wall', icon: <LayoutGrid />, onClick: () => go(`${path}/edit`) },
  ]
}

import { useEffect } from 'react'
import { LayoutGrid, Pencil, Star, StarOff, Trash2 } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Wall } from '../../../shared/bridge/settings'
import { hostBridge } from '../../bridge'
import { Menu, type MenuItem } from '../../parts/Menu'
import { useGo, useReadPlace } from '../place'
import { tvDisplayName, type WindowTv } from '../savedTvs'
import { useStoreActions, useStoreState } from '../store/appStore'

export type MenuPlace = { x: number; y: number } & (
  { tv: WindowTv; wall?: undefined } | { wall: Wall; tv?: undefined }
)

/** What a right click on a TV or a wall offers. */
export function SidebarMenu({ place, onClose }: { place: MenuPlace | null; onClose(): void }) {
  const tvItems = useTvItems(place?.tv)
  const wallItems = useWallItems(place?.wall)

  useEffect(() => {
    if (!place) return
    window.addEventListener('scroll', onClose, true)
    return () => window.removeEventListener('scroll', onClose, true)
  }, [place, onClose])

  return (
    <Menu
      isOpen={place !== null}
      anchor={place ?? { x: 0, y: 0 }}
      items={place?.wall ? wallItems : tvItems}
      onClose={onClose}
    />
  )
}

function useTvItems(tv: WindowTv | undefined): MenuItem[] {
  const go = useGo()
  const readPlace = useReadPlace()
  const primaryIp = useStoreState((state) => state.primaryTvIp.value)
  const setPrimaryIp = useStoreActions((actions) => actions.primaryTvIp.set)
  const removeTv = useStoreActions((actions) => actions.tvManagement.removeSelectedTVFromStorage)
  if (!tv) return []
  const isPrimary = tv.ip === primaryIp
  const path = `/tv/${encodeURIComponent(tv.ip)}`

  const togglePrimary = async () => {
    const next = isPrimary ? null : tv.ip
    setPrimaryIp(next)
    try {
      await hostBridge.settings.updateTvPreferences({ primaryTvIp: next })
    } catch (error) {
      console.error('Failed to persist primary TV:', error)
      setPrimaryIp(primaryIp)
      toast.error('Failed to save primary TV')
    }
  }

  const remove = async () => {
    try {
      const isSure = await hostBridge.dialog.confirm({
        title: 'Remove TV',
        message: 'Remove this TV?',
        detail: `"${tvDisplayName(tv)}" will be removed from your saved TVs.`,
        buttons: ['Cancel', 'Remove'],
        defaultId: 1,
        cancelId: 0,
      })
      if (!isSure) return
      await removeTv(tv)
      const { pathname } = readPlace()
      if (pathname === path || pathname.startsWith(`${path}/`)) go('/')
    } catch (error) {
      console.error('Failed to remove TV:', error)
      toast.error('Failed to remove TV')
    }
  }

  return [
    {
      key: 'primary',
      label: isPrimary ? 'Remove as Primary' : 'Make Primary',
      icon: isPrimary ? <StarOff /> : <Star />,
      onClick: togglePrimary,
    },
    {
      key: 'rename',
      label: 'Rename TV…',
      icon: <Pencil />,
      onClick: () => go(path, { state: { renameTv: Date.now() } }),
    },
    {
      key: 'remove',
      label: 'Remove TV',
      icon: <Trash2 />,
      danger: true,
      separatorBefore: true,
      onClick: remove,
    },
  ]
}

function useWallItems(wall: Wall | undefined): MenuItem[] {
  const go = useGo()
  if (!wall) return []
  const path = `/walls/${encodeURIComponent(wall.id)}`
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

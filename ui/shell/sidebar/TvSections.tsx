import { memo, useCallback, useState, type MouseEvent } from 'react'
import { Plus, Star } from 'lucide-react'
import type { Wall } from '../../../shared/bridge/settings'
import { IconButton } from '../../parts/IconButton'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { AddTvModal } from '../../tv/adding/AddTvModal'
import { usePrimaryTvChoice } from '../../tv/usePrimaryTvChoice'
import { useTvLiveStates } from '../../tv/connection/useTvLiveStates'
import { SingleTvIcon, WallIcon } from '../../parts/WallIcon'
import { groupTvsByWall } from '../../tv/groupTvsByWall'
import { useCreateWall } from '../../walls/useCreateWall'
import { wallPath } from '../../walls/wallPath'
import { tvScreenPath, type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { TvOrWallContextMenu, type SidebarMenuPlace } from './TvOrWallContextMenu'
import { SidebarLink, SidebarRow } from './SidebarRow'
import { SidebarSection } from './SidebarSection'
import { useSectionCollapsed } from './useSectionCollapsed'
import styles from './Sidebar.module.css'
import { tvKeyOf, type TvKey } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

/** The sections "My TVs" and "Walls" of the sidebar. They also show to which TVs Orvella has a connection. */
export function TvSections() {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const walls = useStoreState((state) => state.walls.items)
  const primaryKey = useStoreState((state) => state.primaryTvKey.value)
  const liveStates = useTvLiveStates({ withArt: false })
  const createWall = useCreateWall()
  const [isAdding, setAdding] = useState(false)
  const [menu, setMenu] = useState<SidebarMenuPlace | null>(null)
  const closeMenu = useCallback(() => setMenu(null), [])
  const [areTvsCollapsed, toggleTvs] = useSectionCollapsed('tvs')
  const [areWallsCollapsed, toggleWalls] = useSectionCollapsed('walls')
  // If only one TV is saved, the sidebar shows no walls and lists the TV on its own.
  const groups = groupTvsByWall(tvs, tvs.length > 1 ? walls : [], primaryKey)

  const isConnected = (tv: WindowTv) => liveStates[tvKeyOf(tv) ?? '']?.state === 'authorized'

  const renderTvRow = (tv: WindowTv, isNested = false) => (
    <TvRow key={tvKeyOf(tv)} tv={tv} isConnected={isConnected(tv)} isNested={isNested} onMenu={setMenu} />
  )

  return (
    <>
      <SidebarSection
        label="My TVs"
        isCollapsed={areTvsCollapsed}
        onToggle={toggleTvs}
        action={<IconButton small label="Add TV" icon={<Plus />} onClick={() => setAdding(true)} />}
      >
        {groups.loose.map((tv) => renderTvRow(tv))}
        {groups.loose.length === 0 && (
          <SidebarRow isPlaceholder icon={<Plus />} name="Add a TV..." onClick={() => setAdding(true)} />
        )}
      </SidebarSection>
      {tvs.length > 1 && (
        <SidebarSection
          label="Walls"
          isCollapsed={areWallsCollapsed}
          onToggle={toggleWalls}
          action={<IconButton small label="Create wall" icon={<Plus />} onClick={createWall} />}
        >
          {groups.walls.map(({ wall, tvs }) => (
            <div key={wall.id}>
              <WallRow
                wall={wall}
                connected={tvs.filter(isConnected).length}
                total={tvs.length}
                onMenu={setMenu}
              />
              {tvs.map((tv) => renderTvRow(tv, true))}
            </div>
          ))}
          {walls.length === 0 && (
            <SidebarRow isPlaceholder icon={<WallIcon />} name="Arrange TVs as a wall" onClick={createWall} />
          )}
        </SidebarSection>
      )}
      <TvOrWallContextMenu tvOrWallAtPoint={menu} onClose={closeMenu} />
      <AddTvModal isOpen={isAdding} onClose={() => setAdding(false)} />
    </>
  )
}

interface TvRowProps {
  tv: WindowTv
  isConnected: boolean
  isNested: boolean
  onMenu(place: SidebarMenuPlace): void
}

const TvRow = memo(function TvRow({ tv, isConnected, isNested, onMenu }: TvRowProps) {
  const name = tvNameOf(tv)
  return (
    <div className={styles.tv}>
      <SidebarLink
        to={tvScreenPath(tv)}
        icon={<SingleTvIcon orientation={tv.orientation} />}
        name={name}
        isConnected={isConnected}
        isNested={isNested}
        onContextMenu={(event: MouseEvent) => onMenu({ ...preventDefaultAndGetPoint(event), tv })}
      />
      <PrimaryStar tvKey={tvKeyOf(tv)} name={name} />
    </div>
  )
})

/**
 * The star that makes a TV the primary one. It is always visible on the primary TV. On other TVs, it is only visible
 * while the pointer is over the TV's row or the star has the focus.
 */
function PrimaryStar({ tvKey, name }: { tvKey: TvKey | null; name: string }) {
  const { primaryKey, savePrimary } = usePrimaryTvChoice()
  const isPrimary = tvKey === primaryKey
  return (
    <IconButton
      small
      label={isPrimary ? 'Remove as Primary' : 'Make Primary'}
      aria-label={isPrimary ? `Remove ${name} as primary TV` : `Make ${name} the primary TV`}
      pressed={isPrimary}
      icon={<Star />}
      className={styles.star}
      // Ignores the second click of a double-click, which would undo the first one.
      onClick={({ detail }) => detail < 2 && savePrimary(isPrimary ? null : tvKey)}
    />
  )
}

interface WallRowProps {
  wall: Wall
  connected: number
  total: number
  onMenu(place: SidebarMenuPlace): void
}

const WallRow = memo(function WallRow({ wall, connected, total, onMenu }: WallRowProps) {
  const isPartial = connected > 0 && connected < total
  return (
    <SidebarLink
      to={wallPath(wall)}
      icon={<WallIcon panels={wall.panels} />}
      name={wall.name}
      isConnected={total > 0 && connected === total}
      marks={
        isPartial && (
          <span className={styles.count} {...tooltipAttributes(`${connected} of ${total} TVs connected`)}>
            {connected}/{total}
          </span>
        )
      }
      onContextMenu={(event: MouseEvent) => onMenu({ ...preventDefaultAndGetPoint(event), wall })}
    />
  )
})

function preventDefaultAndGetPoint(event: MouseEvent) {
  event.preventDefault()
  return { x: event.clientX, y: event.clientY }
}

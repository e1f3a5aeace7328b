import { Brush, CalendarClock, Flame, Home, Images, LayoutTemplate, Sparkles, UsersRound } from 'lucide-react'
import type { Location } from 'react-router'
import { useStoreState } from '../../appStore'
import { isAtOrBelow, SidebarLink } from './SidebarRow'
import styles from './Sidebar.module.css'

const isHome = ({ pathname }: Location) => pathname === '/'
/**
 * Whether the row "Collections" is marked as current. It isn't marked while one of the user's collections is open,
 * because that collection has a row of its own.
 */
const isAtCollections = (location: Location) =>
  isAtOrBelow('/collections', location) && !location.state?.viewUserCollection
const collectionsList = { showCollectionsList: true }

export function SidebarNavigation({ hasAiArt }: { hasAiArt: boolean }) {
  const hasSeveralTvs = useStoreState((state) => state.tvManagement.selectedTVs.length > 1)
  return (
    <>
      <SidebarLink to="/" name="Home" icon={<Home />} isAt={isHome} />
      <h2 className={styles.group}>Discover</h2>
      <SidebarLink to="/popular" name="Popular" icon={<Flame />} />
      <SidebarLink to="/artists" name="Artists" icon={<Brush />} />
      <SidebarLink
        to="/collections"
        state={collectionsList}
        name="Collections"
        icon={<Images />}
        isAt={isAtCollections}
      />
      <SidebarLink to="/community" name="Community" icon={<UsersRound />} />
      {hasAiArt && <SidebarLink to="/create" name="Create with AI" icon={<Sparkles />} />}
      <h2 className={styles.group}>Library</h2>
      {hasSeveralTvs && <SidebarLink to="/scenes" name="Scenes" icon={<LayoutTemplate />} />}
      <SidebarLink to="/schedules" name="Automations" icon={<CalendarClock />} />
    </>
  )
}

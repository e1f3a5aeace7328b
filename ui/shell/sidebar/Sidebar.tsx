import { Settings } from 'lucide-react'
import { useAiArtAvailable } from '../../aiArt/useAiArtAvailable'
import { IconButton } from '../../parts/IconButton'
import { useGo, useLocationPart } from '../../window/history/navigation'
import { useStoreState } from '../../appStore'
import { UserAvatar } from '../../account/UserAvatar'
import { ErrorBoundary } from '../ErrorBoundary'
import { SyncCard } from './cards/SyncCard'
import { UpdateCard } from './cards/UpdateCard'
import { WhatsNewCard } from './cards/WhatsNewCard'
import { CollectionSection } from './CollectionSection'
import { ConnectionsSection } from './ConnectionsSection'
import { SidebarNavigation } from './SidebarNavigation'
import { isAtOrBelow } from './SidebarRow'
import { TvSections } from './TvSections'
import { useSectionCollapsed } from './useSectionCollapsed'
import styles from './Sidebar.module.css'

export const Sidebar = () => (
  <aside className={styles.sidebar}>
    <ErrorBoundary part="sidebar">
      <Sections />
    </ErrorBoundary>
  </aside>
)

function Sections() {
  const [isCollapsed, toggle] = useSectionCollapsed('connections')
  const hasAiArt = useAiArtAvailable()
  return (
    <>
      <nav aria-label="Orvella" className={styles.sections}>
        <SidebarNavigation hasAiArt={hasAiArt} />
        <TvSections />
        <CollectionSection hasAiArt={hasAiArt} />
        <ConnectionsSection collapsed={isCollapsed} onToggle={toggle} />
      </nav>
      <div className={styles.cards}>
        <WhatsNewCard />
        <UpdateCard />
        <SyncCard />
      </div>
      <Footer />
    </>
  )
}

function Footer() {
  const go = useGo()
  const isSignedIn = useStoreState((state) => state.auth.isAuthenticated)
  const isOpen = useLocationPart((location) => isAtOrBelow('/settings', location))
  return (
    <footer className={styles.footer}>
      <UserAvatar onClick={() => go(isSignedIn ? '/account' : '/auth')} />
      <IconButton
        role="link"
        aria-current={isOpen ? 'page' : undefined}
        label="Settings"
        icon={<Settings />}
        className={styles.settings}
        onClick={() => go('/settings')}
      />
    </footer>
  )
}

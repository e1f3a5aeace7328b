import { MemoryRouter } from 'react-router'
import { AppRoutes } from './AppRoutes'
import { classes } from '../parts/classes'
import { PhotoImport } from '../send/importing/PhotoImport'
import { SendToProvider } from '../send/sendTo/SendToProvider'
import { DropOverlay } from '../send/importing/DropOverlay'
import { TvAuthPrompt } from '../tv/TvAuthPrompt'
import { firstPlace } from '../window/lastPlace'
import { MenuBridge } from './MenuBridge'
import { PlaceProvider } from '../window/place'
import { ScrollReset } from './ScrollReset'
import { Sidebar } from './sidebar/Sidebar'
import { TitleBar } from './titleBar/TitleBar'
import styles from './MainLayout.module.css'

/** What stands around every screen. */
export function MainLayout() {
  return (
    <MemoryRouter initialEntries={[firstPlace()]}>
      <ScrollReset />
      <PlaceProvider>
        <MenuBridge />
        <SendToProvider>
          <DropOverlay>
            <div className={styles.frame}>
              <TitleBar />
              <Sidebar />
              <main className={classes('main-content', styles.content)}>
                <AppRoutes />
              </main>
            </div>
            <PhotoImport />
            <TvAuthPrompt />
          </DropOverlay>
        </SendToProvider>
      </PlaceProvider>
    </MemoryRouter>
  )
}

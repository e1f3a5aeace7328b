import { MemoryRouter } from 'react-router'
import { AppRoutes } from './AppRoutes'
import { classes } from '../parts/classes'
import { MenuBridge } from './MenuBridge'
import { ScreenLinks } from './ScreenLinks'
import { ScrollReset } from './ScrollReset'
import styles from './MainLayout.module.css'

/** What stands around every screen. */
export function MainLayout() {
  return (
    <MemoryRouter>
      <ScrollReset />
      <MenuBridge />
      <div className={styles.frame}>
        <ScreenLinks />
        <main className={classes('main-content', styles.content)}>
          <AppRoutes />
        </main>
      </div>
    </MemoryRouter>
  )
}

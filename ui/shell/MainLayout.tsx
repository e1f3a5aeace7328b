import { useRef, useState, type RefObject } from 'react'
import { MemoryRouter } from 'react-router'
import { AppRoutes } from './AppRoutes'
import { Button } from '../parts/Button'
import { joinClassNames } from '../parts/joinClassNames'
import { focusableControlsIn } from '../parts/hooks/useModalFocus'
import { PhotoImport } from '../send/importing/PhotoImport'
import { SendToProvider } from '../send/sendTo/SendToProvider'
import { DropOverlay } from '../send/importing/dropping/DropOverlay'
import { TvAuthPrompt } from '../tv/connection/TvAuthPrompt'
import { deleteStoredHistoryAndWork, restoreOrResetHistory } from '../window/history/storedHistory'
import { useStoreState } from '../appStore'
import { MenuCommandHandler } from './MenuCommandHandler'
import { PlaceProvider } from '../window/history/navigation'
import { ScrollReset } from '../window/history/ScrollReset'
import { Sidebar } from './sidebar/Sidebar'
import { TitleBar } from './titleBar/TitleBar'
import { useContentFocus } from './useContentFocus'
import styles from './MainLayout.module.css'

/**
 * The frame around all screens: title bar, sidebar and the components that all screens need. When a user signs out, the
 * frame and its history are created anew, so that the next user can't go back to the previous user's screens.
 */
export function MainLayout() {
  const userId = useStoreState(({ auth }) => (auth.user ?? auth.endedUser)?.id)
  const [turn, setTurn] = useState({ userId, number: 0 })
  if (turn.userId !== userId) setTurn({ userId, number: turn.userId ? turn.number + 1 : turn.number })
  return <Layout key={turn.number} isNew={turn.number > 0} />
}

function Layout({ isNew }: { isNew: boolean }) {
  const content = useRef<HTMLElement>(null)
  const [{ places, cursor }] = useState(() => {
    if (isNew) deleteStoredHistoryAndWork()
    return restoreOrResetHistory()
  })
  return (
    <MemoryRouter initialEntries={places} initialIndex={cursor}>
      <PlaceProvider visited={{ entries: places.map(({ key }) => key), cursor }}>
        <MenuCommandHandler />
        <SendToProvider>
          <DropOverlay>
            <div className={styles.frame}>
              <SkipButton
                onClick={() => content.current && focusableControlsIn(content.current)[0]?.focus()}
              />
              <TitleBar />
              <Sidebar />
              <Content ref={content} />
            </div>
            <PhotoImport />
            <TvAuthPrompt />
          </DropOverlay>
        </SendToProvider>
      </PlaceProvider>
    </MemoryRouter>
  )
}

function Content({ ref }: { ref: RefObject<HTMLElement | null> }) {
  useContentFocus(ref)
  return (
    <main ref={ref} className={joinClassNames('main-content', styles.content)}>
      <ScrollReset>
        <AppRoutes />
      </ScrollReset>
    </main>
  )
}

/** Lets keyboard users skip the sidebar, which can have a hundred links. */
const SkipButton = ({ onClick }: { onClick(): void }) => (
  <Button variant="primary" className={styles.skip} onClick={onClick}>
    Skip to content
  </Button>
)

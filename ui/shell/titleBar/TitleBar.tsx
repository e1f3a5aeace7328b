/*
 * Lays out the window's title bar: the way home, the history buttons with the search, and the
 * upload button. The bar itself only draws the frame, while `Tools` connects the controls to the
 * router and the store. Uploading starts with a request to the store, so no dialog is rendered
 * here.
 */
import { useRef } from 'react'
import { Upload } from 'lucide-react'
import { Button } from '../../parts/Button'
import { joinClassNames } from '../../parts/joinClassNames'
import { hasWindowButtonsInside } from '../../window/computer'
import { useGo } from '../../window/history/navigation'
import { useStoreActions } from '../../appStore'
import { ErrorBoundary } from '../ErrorBoundary'
import { GlobalSearch } from './GlobalSearch'
import { HistoryButtons } from './HistoryButtons'
import styles from './TitleBar.module.css'

export const TitleBar = () => (
  <header className={joinClassNames(styles.bar, hasWindowButtonsInside() && styles.besideWindowButtons)}>
    <ErrorBoundary part="title bar">
      <Tools />
    </ErrorBoundary>
  </header>
)

/**
 * A component of its own, so that an error thrown by its hooks is caught by the boundary above it
 * and the header remains.
 */
function Tools() {
  const go = useGo()
  const requestPhotoImport = useStoreActions((actions) => actions.userCollections.requestPhotoImport)
  // Also contains the history buttons, so clicking or focusing them doesn't close the suggestions.
  const searchArea = useRef<HTMLDivElement>(null)
  return (
    <>
      <div className={styles.start}>
        <button type="button" aria-label="Go to home" className={styles.logo} onClick={() => go('/')}>
          <img src="/icon.svg" alt="Orvella" />
          <span aria-hidden>Orvella</span>
        </button>
      </div>
      <div ref={searchArea} className={styles.search}>
        <HistoryButtons />
        <GlobalSearch staysOpenWithin={searchArea} />
      </div>
      <div className={styles.actions}>
        <Button
          aria-label="Upload Photos"
          aria-haspopup="dialog"
          icon={<Upload />}
          onClick={() => requestPhotoImport()}
        >
          Upload
        </Button>
        {/* If the window has no menu bar, the host places its menu button over this empty element. */}
        <span data-desktop-menu="" className={styles.menuRoom} />
      </div>
    </>
  )
}

import { useEffect, useState } from 'react'
import { Sparkles } from 'lucide-react'
import { Button } from '../../../parts/Button'
import { appVersion } from '../../../window/appVersion'
import { markWhatsNewSeen, shouldShowWhatsNew } from '../../../updates/releases'
import { WhatsNewDialog } from '../../../updates/WhatsNewDialog'
import { SidebarCard } from './SidebarCard'
import styles from './SidebarCard.module.css'

const userEvents = ['pointermove', 'pointerdown', 'keydown']

/** Offers to read what is new in this version. Appears once after each update that has release notes. */
export function WhatsNewCard() {
  const [isShown, setShown] = useState(shouldShowWhatsNew)
  const [isOpen, setOpen] = useState(false)
  // Marks the release notes as seen only after a pointer or key event. Until then, the window may be hidden, and the
  // user may not have seen this card.
  useEffect(() => {
    if (!isShown) return
    for (const event of userEvents) window.addEventListener(event, markWhatsNewSeen, { once: true })
    return () => {
      for (const event of userEvents) window.removeEventListener(event, markWhatsNewSeen)
    }
  }, [isShown])

  const close = () => {
    setOpen(false)
    setShown(false)
  }
  return (
    <>
      {isShown && (
        <SidebarCard
          shrinksInLowWindow
          title="What's New"
          icon={<Sparkles aria-hidden />}
          cornerButton={{ label: "Dismiss what's new", onClick: () => setShown(false) }}
        >
          <span className={styles.text}>Updated to {appVersion}</span>
          <Button small className={styles.action} onClick={() => setOpen(true)}>
            See What&apos;s New
          </Button>
        </SidebarCard>
      )}
      <WhatsNewDialog isOpen={isOpen} onClose={close} />
    </>
  )
}

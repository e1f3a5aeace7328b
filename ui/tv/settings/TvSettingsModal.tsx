import { Dialog } from '../../parts/Dialog'
import type { WindowTv } from '../../window/savedTvs'
import type { TvAvailability } from '../connection/tvAvailability'
import { ArtSettingsPanel } from './ArtSettingsPanel'
import { TvOrientationSetting } from './TvOrientationSetting'
import styles from './TvSettingsModal.module.css'

interface TvSettingsModalProps {
  isOpen: boolean
  onClose(): void
  tv: WindowTv
  tvName?: string
  availability: TvAvailability
}

export function TvSettingsModal({ isOpen, onClose, tv, tvName, availability }: TvSettingsModalProps) {
  return (
    <Dialog isOpen={isOpen} onClose={onClose} title="TV Settings" closeLabel="Close TV settings">
      <div className={styles.settings}>
        <p>
          Adjust {tvName || 'your Frame TV'}&apos;s orientation, art mode, display behavior and slideshow
          preferences.
        </p>
        <TvOrientationSetting tv={tv} />
        <ArtSettingsPanel {...{ tv, availability }} />
      </div>
    </Dialog>
  )
}

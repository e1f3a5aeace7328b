import { Dialog } from '../../parts/Dialog'
import { ArtSettingsPanel } from './ArtSettingsPanel'
import { TvOrientationSetting } from './TvOrientationSetting'
import styles from './TvSettingsModal.module.css'

interface TvSettingsModalProps {
  isOpen: boolean
  onClose(): void
  tvIp: string
  tvName?: string
}

export function TvSettingsModal({ isOpen, onClose, tvIp, tvName }: TvSettingsModalProps) {
  return (
    <Dialog isOpen={isOpen} onClose={onClose} title="TV Settings" closeLabel="Close TV settings">
      <div className={styles.settings}>
        <p>
          Adjust {tvName || 'your Frame TV'}&apos;s orientation, art mode, display behavior and slideshow
          preferences.
        </p>
        <TvOrientationSetting tvIp={tvIp} />
        <ArtSettingsPanel tvIp={tvIp} />
      </div>
    </Dialog>
  )
}

import { useEffect } from 'react'
import { MemoryRouter } from 'react-router'
import { useSaveOrSendPicture } from '../browse/useSaveOrSendPicture'
import { Button } from '../parts/Button'
import { Picture } from '../parts/Picture'
import { PlaceProvider } from '../window/history/navigation'
import { appStore, useStoreState } from '../appStore'
import { sampleArtwork } from './sampleArtwork'
import type { SamplePicture } from './Samples'
import styles from './Samples.module.css'

/** Pictures to try out framing, saving and sending. This works only if the page is open in a running Orvella. */
export const SampleCrops = ({ pictures }: { pictures: SamplePicture[] }) => (
  <MemoryRouter>
    <PlaceProvider>
      <Crops pictures={pictures.slice(0, 6)} />
    </PlaceProvider>
  </MemoryRouter>
)

function Crops({ pictures }: { pictures: SamplePicture[] }) {
  const [firstTv] = useStoreState((state) => state.tvManagement.selectedTVs)
  const { download, send, dialogs } = useSaveOrSendPicture()
  useEffect(() => void appStore.getActions().auth.loadUser(), [])
  return (
    <div className={styles.pictures}>
      {pictures.map(sampleArtwork).map((image) => (
        <div key={image.id} className={styles.toSend}>
          <Picture src={image.urls?.thumb} alt={image.title ?? ''} aspect={16 / 9} />
          <div className={styles.line}>
            <Button small onClick={() => download(image)}>
              Save…
            </Button>
            <Button small variant="quiet" disabled={!firstTv} onClick={() => firstTv && send(image, firstTv)}>
              Send…
            </Button>
          </div>
        </div>
      ))}
      {dialogs}
    </div>
  )
}

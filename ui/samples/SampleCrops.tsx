import { useEffect, useState } from 'react'
import { MemoryRouter } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { Button } from '../parts/Button'
import { Picture } from '../parts/Picture'
import { CropAdjustModal } from '../send/framing/crop/CropAdjustModal'
import { ImageStaging } from '../send/importing/ImageStaging'
import type { StagingChoice } from '../send/importing/stagingChoice'
import { PlaceProvider } from '../window/place'
import type { WindowTv } from '../window/savedTvs'
import { appStore, useStoreState } from '../window/store/appStore'
import { artworkOf } from './artworkOf'
import type { SamplePicture } from './Samples'
import styles from './Samples.module.css'

/** Catalogue pictures to try out framing. If the page is open in a running Orvella, they can also be saved and sent. */
export const SampleCrops = ({ pictures }: { pictures: SamplePicture[] }) => (
  <MemoryRouter>
    <PlaceProvider>
      <Crops pictures={pictures.slice(0, 6)} />
    </PlaceProvider>
  </MemoryRouter>
)

interface Cropped extends Partial<StagingChoice> {
  images: Artwork[]
  index: number
  isAutomatic: boolean
}

function Crops({ pictures }: { pictures: SamplePicture[] }) {
  const [firstTv] = useStoreState((state) => state.tvManagement.selectedTVs)
  const [asked, setAsked] = useState<{ image: Artwork; tv?: WindowTv } | null>(null)
  const [cropped, setCropped] = useState<Cropped | null>(null)
  const images = pictures.map(artworkOf)
  useEffect(() => void appStore.getActions().auth.loadUser(), [])

  const go = (isAutomatic: boolean) => (choice: StagingChoice) => {
    if (asked) setCropped({ ...choice, images: [asked.image], index: 0, isAutomatic })
    setAsked(null)
  }
  const next = () =>
    setCropped((current) =>
      current && current.index + 1 < current.images.length ? { ...current, index: current.index + 1 } : null,
    )
  return (
    <div className={styles.pictures}>
      {images.map((image, index) => (
        <div key={image.id} className={styles.toSend}>
          <Picture src={image.urls?.thumb} alt={image.title ?? ''} aspect={16 / 9} />
          <div className={styles.line}>
            <Button small onClick={() => setAsked({ image })}>
              Save or send…
            </Button>
            <Button
              small
              variant="quiet"
              disabled={!firstTv}
              onClick={() => setAsked({ image, tv: firstTv })}
            >
              Only send…
            </Button>
            {index === 0 && (
              <Button
                small
                variant="quiet"
                onClick={() => setCropped({ images: images.slice(0, 3), index: 0, isAutomatic: false })}
              >
                Frame three
              </Button>
            )}
          </div>
        </div>
      ))}
      <ImageStaging
        isOpen={asked !== null}
        tv={asked?.tv}
        tempOnlyTvSend={Boolean(asked?.tv)}
        onSelectManual={go(false)}
        onSelectAuto={go(true)}
        onClose={() => setAsked(null)}
      />
      <CropAdjustModal
        isOpen={cropped !== null}
        image={cropped?.images[cropped.index] ?? null}
        autoCrop={cropped?.isAutomatic}
        tv={cropped?.tv}
        saveToCollection={Boolean(cropped?.collection)}
        tempOnlyTvSend={cropped?.tempOnlyTvSend}
        currentIndex={cropped?.index}
        totalCount={cropped?.images.length}
        onComplete={next}
        onSkip={next}
        onClose={() => setCropped(null)}
      />
    </div>
  )
}

import { MemoryRouter, Route, Routes, useNavigate } from 'react-router'
import { Button } from '../parts/Button'
import { CollageEditor } from '../send/collage/CollageEditor'
import type { CollageEntryState } from '../send/collage/state/initialCollageEditorState'
import { SendToProvider } from '../send/sendTo/SendToProvider'
import { PlaceProvider } from '../window/history/navigation'
import { sampleArtwork } from './sampleArtwork'
import type { SamplePicture } from './Samples'
import styles from './Samples.module.css'

/** Buttons that open the collage editor with sample photos. The open editor covers the page of samples. */
export const SampleCollage = ({ pictures }: { pictures: SamplePicture[] }) => (
  <MemoryRouter>
    <PlaceProvider>
      <SendToProvider>
        <Routes>
          <Route path="/" element={<Choices pictures={pictures} />} />
          <Route
            path="/collage"
            element={
              <div className={styles.window}>
                <CollageEditor />
              </div>
            }
          />
        </Routes>
      </SendToProvider>
    </PlaceProvider>
  </MemoryRouter>
)

function Choices({ pictures }: { pictures: SamplePicture[] }) {
  const navigate = useNavigate()
  const photos = (count: number) =>
    Array.from({ length: pictures.length && count }, (_, index) => ({
      ...sampleArtwork(pictures[index % pictures.length]!),
      id: `photo-${index}`,
    }))
  const open = (state: CollageEntryState) => void navigate('/collage', { state })
  return (
    <div className={styles.line}>
      <Button onClick={() => open({})}>Empty collage</Button>
      {[5, 50, 2000].map((count) => (
        <Button key={count} onClick={() => open({ images: photos(count) })}>
          Collage of {count} photos
        </Button>
      ))}
      <Button onClick={() => open({ images: photos(1), spread: true })}>Polyptych</Button>
    </div>
  )
}

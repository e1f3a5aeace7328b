import { useEffect } from 'react'
import { MemoryRouter } from 'react-router'
import type { Artwork } from '../../shared/artwork'
import { Button } from '../parts/Button'
import { Picture } from '../parts/Picture'
import { SendCardsCorner } from '../send/sending/cards/SendCardsCorner'
import { StepProgress, type StepProgressProps } from '../send/sending/cards/StepProgress'
import { deliver } from '../send/sending/deliver'
import { SendToProvider } from '../send/sendTo/SendToProvider'
import { useAskForTvToSendTo } from '../send/sendTo/sendToContext'
import { PlaceProvider } from '../window/history/navigation'
import { useStoreActions } from '../appStore'
import { sampleArtwork } from './sampleArtwork'
import type { SamplePicture } from './Samples'
import styles from './Samples.module.css'

/** Pictures to try out sending. This works only if the page is open in a running Orvella. */
export const SampleSends = ({ pictures }: { pictures: SamplePicture[] }) => (
  <MemoryRouter>
    <PlaceProvider>
      <SendToProvider>
        <Sends pictures={pictures} />
      </SendToProvider>
    </PlaceProvider>
    <Cards pictures={pictures} />
    <SendCardsCorner />
  </MemoryRouter>
)

function Sends({ pictures }: { pictures: SamplePicture[] }) {
  const loadTvs = useStoreActions((actions) => actions.tvManagement.loadSelectedTVs)
  const askForTv = useAskForTvToSendTo()
  useEffect(() => void loadTvs(), [loadTvs])

  const send = async (image: Artwork) => {
    const target = await askForTv([image])
    if (target) await deliver({ pictures: [{ image }], ...target, isSendOnly: true })
  }
  return (
    <div className={styles.pictures}>
      {pictures.slice(0, 6).map((picture) => (
        <div key={picture.src} className={styles.toSend}>
          <Picture src={picture.src} alt={picture.title} aspect={16 / 9} />
          <Button small onClick={() => void send(sampleArtwork(picture))}>
            Send to…
          </Button>
        </div>
      ))}
    </div>
  )
}

const upright = {
  orientation: 'portrait',
  tvName: 'The hallway between the kitchen and the library',
} as const
const cards: StepProgressProps[] = [
  { step: 'Downloading image...' },
  { ...upright, step: 'Transferring to the TV...' },
  { ...upright, complete: true, hint: "It's already in the TV's library.", alreadyThere: true },
  { current: 3, total: 5, step: 'Rendering', kind: 'save' },
  { tvName: 'Living Room', error: '' },
  { error: 'The disk is full.' },
]

const Cards = ({ pictures }: { pictures: SamplePicture[] }) => (
  <div className={styles.cards}>
    {cards.map((card, i) => (
      <StepProgress key={i} previewUrl={i > 0 ? pictures[i]?.src : null} {...card} />
    ))}
  </div>
)

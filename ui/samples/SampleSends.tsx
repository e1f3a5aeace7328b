import { useEffect, useState } from 'react'
import toast from 'react-hot-toast'
import { Button } from '../parts/Button'
import { Picture } from '../parts/Picture'
import { SendCards } from '../send/sending/SendCards'
import { StepProgress, type StepProgressProps } from '../send/sending/StepProgress'
import { TvSelectModal } from '../send/sending/TvSelectModal'
import { useSingleSend } from '../send/sending/useSingleSend'
import { useStoreActions, useStoreState } from '../window/store/appStore'
import { toUserMessage } from '../window/toUserMessage'
import { artworkOf } from './artworkOf'
import type { SamplePicture } from './Samples'
import styles from './Samples.module.css'

/** Pictures that can really be sent, when this page is open in a running Orvella. */
export const SampleSends = ({ pictures }: { pictures: SamplePicture[] }) => (
  <>
    <Sends pictures={pictures} />
    <Cards pictures={pictures} />
    <SendCards />
  </>
)

function Sends({ pictures }: { pictures: SamplePicture[] }) {
  const tvs = useStoreState((state) => state.tvManagement.selectedTVs)
  const loadTvs = useStoreActions((actions) => actions.tvManagement.loadSelectedTVs)
  const { isSending, sendImageToTV } = useSingleSend()
  const [chosen, setChosen] = useState<SamplePicture | null>(null)
  useEffect(() => void loadTvs(), [loadTvs])

  const send = (picture: SamplePicture) =>
    sendImageToTV({ image: artworkOf(picture), orientationMode: 'landscape', tvs }).catch((error: unknown) =>
      toast.error(toUserMessage(error)),
    )
  return (
    <div className={styles.pictures}>
      {pictures.slice(0, 6).map((picture) => (
        <div key={picture.src} className={styles.toSend}>
          <Picture src={picture.src} alt={picture.title} aspect={16 / 9} />
          <div className={styles.line}>
            <Button small disabled={isSending} onClick={() => void send(picture)}>
              Send
            </Button>
            <Button small variant="quiet" onClick={() => setChosen(picture)}>
              Send to…
            </Button>
          </div>
        </div>
      ))}
      <TvSelectModal
        isOpen={chosen !== null}
        image={chosen && artworkOf(chosen)}
        onClose={() => setChosen(null)}
      />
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

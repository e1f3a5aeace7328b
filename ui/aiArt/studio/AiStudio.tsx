import { useRef } from 'react'
import { ImageUp, Images, X } from 'lucide-react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { Button } from '../../parts/Button'
import { IconButton } from '../../parts/IconButton'
import { Picture } from '../../parts/Picture'
import { Screen } from '../../parts/Screen'
import { Tabs } from '../../parts/Tabs'
import { useTakeFocusOfReplacedElement } from '../../parts/hooks/useTakeFocusOfReplacedElement'
import { useGo } from '../../window/history/navigation'
import type { AiExample, AiOptions, AiUsage } from '../aiArtApi'
import { usePhotoDropTarget } from '../../send/importing/dropping/currentPhotoDropTarget'
import { deleteTempCopies, type StagedFile } from '../../send/importing/stagedFiles'
import { PhotoFraming } from '../framing/PhotoFraming'
import { paintingRowToArtwork } from '../paintingArtwork'
import { useDeletePaintingDialog } from '../useDeletePaintingDialog'
import { AiPendingStage } from './AiPendingStage'
import { AiRecapDialog } from './AiRecapDialog'
import { AiResultStage } from './AiResultStage'
import { Composer } from './Composer'
import { pickIdeaExamples } from './styleExamples'
import { TvShapedStage } from './TvShapedStage'
import { useStudio, type Studio } from './useStudio'
import styles from './AiStudio.module.css'

interface AiStudioProps {
  options: AiOptions
  usage: AiUsage | null
  onUsage(usage: AiUsage): void
  sendToTv(painting: Artwork): void
  addToCollection(painting: Artwork): void
}

const modes = [
  { value: 'photo', label: 'Paint my photo' },
  { value: 'describe', label: 'Paint an idea' },
] as const

const shortDate = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' })

function usageText({ remaining, limit, resetsAt }: AiUsage): string {
  const reset = new Date(resetsAt ?? NaN)
  const text = `${remaining} of ${limit} left this month`
  return Number.isNaN(reset.getTime()) ? text : `${text} · resets ${shortDate.format(reset)}`
}

/** Lets the user order an AI painting, and shows its progress and the result. */
export function AiStudio({ options, usage, onUsage, sendToTv, addToCollection }: AiStudioProps) {
  const studio = useStudio(options, usage, onUsage)
  const { mode, pending, result, recap } = studio
  const description = useRef<HTMLTextAreaElement>(null)
  const go = useGo()
  const { askToDelete, confirmDialog } = useDeletePaintingDialog(studio.removeResult)

  const startAnew = () => {
    studio.clearResult()
    description.current?.focus()
  }
  const isWaiting = pending?.mode === mode
  const hasComposer = mode === 'describe' || isWaiting || !result
  const choose = mode === 'photo' ? studio.choosePhoto : studio.chooseInspiration
  const takeDropped = ([photo, ...others]: StagedFile[]) => {
    void choose(photo?.path)
    if (others.length > 0) toast('A painting uses one photo, so only the first one was added.')
    deleteTempCopies(others)
  }
  usePhotoDropTarget(isWaiting ? null : { hint: 'Drop to paint', take: takeDropped })
  return (
    <Screen
      title="Create with AI"
      subtitle={usage && usageText(usage)}
      className={styles.screen}
      actions={
        <>
          <Tabs label="What to paint" value={mode} options={modes} onChange={studio.switchTo} />
          <Button icon={<Images />} onClick={() => go('/ai-art')}>
            View all AI Art
          </Button>
        </>
      }
    >
      {isWaiting ? (
        <AiPendingStage pending={pending} />
      ) : result ? (
        <AiResultStage
          key={result.id}
          painting={result}
          onSendToTv={() => sendToTv(paintingRowToArtwork(result))}
          onAddToCollection={() => addToCollection(paintingRowToArtwork(result))}
          onOpenInAiArt={() => go('/ai-art', { state: { openPainting: result.id } })}
          onNew={startAnew}
          onDelete={() => askToDelete(result.id)}
        />
      ) : mode === 'photo' ? (
        <PhotoToPaint studio={studio} />
      ) : (
        <Ideas examples={options.examples} />
      )}
      {hasComposer ? (
        <Composer studio={studio} options={options} usage={usage} descriptionRef={description} />
      ) : (
        <div className={styles.composerPlace} />
      )}
      <AiRecapDialog recap={recap} onPaint={() => void studio.paint()} onCancel={studio.closeRecap} />
      {confirmDialog}
    </Screen>
  )
}

function PhotoToPaint({ studio }: { studio: Studio }) {
  const { photo, orientation, choosePhoto } = studio
  if (!photo) {
    return (
      <TvShapedStage
        orientation={orientation}
        foot={
          <div className={styles.hint}>
            <h2>Paint my photo</h2>
            <p>Choose a pet, a place or a moment, then pick the style to paint it in.</p>
          </div>
        }
      >
        <EmptySlot onClick={() => void choosePhoto()} />
      </TvShapedStage>
    )
  }
  return (
    <PhotoFraming photo={photo} orientation={orientation} onFraming={studio.changeFraming}>
      <Button icon={<ImageUp />} className={styles.onPhoto} onClick={() => void choosePhoto()}>
        Change photo
      </Button>
      <IconButton label="Remove photo" icon={<X />} className={styles.onPhoto} onClick={studio.removePhoto} />
    </PhotoFraming>
  )
}

function EmptySlot({ onClick }: { onClick(): void }) {
  const button = useRef<HTMLButtonElement>(null)
  useTakeFocusOfReplacedElement(button)
  return (
    <button ref={button} type="button" className={styles.emptySlot} onClick={onClick}>
      <ImageUp aria-hidden />
      <strong>Choose a photo</strong>
      <span>It&apos;s painted at your Frame&apos;s size.</span>
    </button>
  )
}

const Ideas = ({ examples }: { examples: readonly AiExample[] }) => (
  <div className={styles.ideas}>
    <div className={styles.thumbnails}>
      {pickIdeaExamples(examples).map(({ key, thumbUrl, detailUrl }) => (
        <Picture key={key} src={detailUrl || thumbUrl} preview={thumbUrl} alt="" aspect={16 / 9} />
      ))}
    </div>
    <h2>Paint an idea</h2>
    <p>
      Describe a place, a mood or a moment below, and it&apos;s painted in the style you pick. Add a photo for
      inspiration if you like.
    </p>
  </div>
)

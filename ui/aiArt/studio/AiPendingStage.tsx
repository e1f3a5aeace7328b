import { useEffect, useRef, useState } from 'react'
import { ProgressBar } from '../../parts/ProgressBar'
import { TvShapedStage } from './TvShapedStage'
import type { AiPendingPainting } from './paintingUnderWay'
import styles from './AiPendingStage.module.css'

const usualSeconds = 70

/** Shows a painting in progress: its subject, a progress bar and the seconds so far. */
export function AiPendingStage({ pending }: { pending: AiPendingPainting }) {
  const { startedAt, orientation, styleLabel, subject, previewUrl } = pending
  const place = useRef<HTMLDivElement>(null)
  // When `AiRecapDialog` closes, the focus would return to the "Generate" button. This button is disabled while a
  // painting is made, so the picture gets the focus instead.
  useEffect(() => {
    if (document.activeElement?.closest('[role="dialog"]')) place.current?.focus({ preventScroll: true })
  }, [])
  return (
    <TvShapedStage
      ref={place}
      orientation={orientation}
      foot={
        <div className={styles.foot}>
          {subject && <p className={styles.subject}>{subject}</p>}
          <p>{[styleLabel, 'usually about a minute'].filter(Boolean).join(' · ')}</p>
          <PaintingProgressBar startedAt={startedAt} />
        </div>
      }
    >
      <div className={styles.preview}>
        {previewUrl && <img src={previewUrl} alt="" draggable={false} />}
        <div className={styles.shimmer} />
      </div>
      <ElapsedTimeBadge startedAt={startedAt} />
    </TvShapedStage>
  )
}

// The badge and the progress bar are components of their own, so that only these two are rendered again every second.
const ElapsedTimeBadge = ({ startedAt }: { startedAt: number }) => (
  <span className={styles.badge}>Painting… {useSecondsSince(startedAt)}s</span>
)

const PaintingProgressBar = ({ startedAt }: { startedAt: number }) => (
  <ProgressBar
    label="Painting"
    fraction={Math.min(0.95, useSecondsSince(startedAt) / usualSeconds)}
    className={styles.bar}
  />
)

function useSecondsSince(startedAt: number): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return Math.max(0, Math.floor((now - startedAt) / 1000))
}

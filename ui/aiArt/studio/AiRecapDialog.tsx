import { useEffect, useRef, type KeyboardEvent } from 'react'
import { ArrowRight, RectangleHorizontal, RectangleVertical } from 'lucide-react'
import { Button } from '../../parts/Button'
import { Dialog } from '../../parts/Dialog'
import { Tag } from '../../parts/Tag'
import { AiUsageMeter } from './AiUsageMeter'
import type { AiRecap } from './requestPainting'
import styles from './AiRecapDialog.module.css'

interface AiRecapDialogProps {
  recap: AiRecap | null
  onPaint(): void
  onCancel(): void
}

/**
 * The dialog ignores clicks for this long after it has opened: they may be the second half of a double click on
 * "Generate".
 */
const doubleClickMs = 350

/** Asks for confirmation before an order, because each painting counts against the month's allowance. */
export function AiRecapDialog({ recap, onPaint, onCancel }: AiRecapDialogProps) {
  const openedAt = useRef(0)
  const isOpen = recap !== null
  useEffect(() => {
    if (isOpen) openedAt.current = performance.now()
  }, [isOpen])
  const unlessDoubleClick = (answer: () => void) => () => {
    if (performance.now() - openedAt.current > doubleClickMs) answer()
  }
  return (
    <Dialog
      isOpen={isOpen}
      title={recap?.mode === 'photo' ? 'Paint your photo?' : 'Paint your idea?'}
      onClose={unlessDoubleClick(onCancel)}
      actions={
        <div className={styles.actions} onKeyDown={ignoreHeldKeys}>
          <Button onClick={unlessDoubleClick(onCancel)}>Cancel</Button>
          <Button autoFocus variant="primary" onClick={unlessDoubleClick(onPaint)}>
            Paint it
          </Button>
        </div>
      }
    >
      {recap && <Recap {...recap} />}
    </Dialog>
  )
}

/** If the user still holds the Enter or Space key from before the dialog opened, the key must not confirm the order. */
function ignoreHeldKeys(event: KeyboardEvent) {
  if (event.repeat && (event.key === 'Enter' || event.key === ' ')) event.preventDefault()
}

function Recap({ mode, picture, words, style, styleThumb, orientation, usage }: AiRecap) {
  return (
    <div className={styles.recap}>
      {picture && (
        <div className={styles.pictures}>
          <figure>
            <img src={picture.preview} alt="" />
            <figcaption>{mode === 'photo' ? 'Your photo' : 'Inspiration'}</figcaption>
          </figure>
          <ArrowRight aria-hidden />
          <figure>
            {styleThumb && <img src={styleThumb} alt="" />}
            <figcaption>
              {style.imageUrl && <img src={style.imageUrl} alt="" className={styles.avatar} />}
              {style.label}
            </figcaption>
          </figure>
        </div>
      )}
      {words && <p className={styles.words}>“{words}”</p>}
      <div className={styles.facts}>
        <Tag>{style.label}</Tag>
        <Tag>
          {orientation === 'portrait' ? (
            <RectangleVertical aria-hidden />
          ) : (
            <RectangleHorizontal aria-hidden />
          )}
          {orientation === 'portrait' ? 'Portrait' : 'Landscape'}
        </Tag>
        <Tag>4K for your Frame</Tag>
      </div>
      {usage ? (
        <AiUsageMeter remaining={usage.remaining} limit={usage.limit} />
      ) : (
        <p className={styles.cost}>Uses 1 of this month&apos;s paintings · about a minute</p>
      )}
    </div>
  )
}

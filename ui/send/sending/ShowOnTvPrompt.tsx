import { useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import { PIECE_GONE } from '../../../shared/pieceGone'
import { Button } from '../../parts/Button'
import type { WindowTv } from '../../window/savedTvs'
import { useStoreActions, useStoreState } from '../../window/store/appStore'
import { withConnectionInUse } from '../../tv/connectionInUse'
import { ensureTvConnected } from '../../tv/ensureTvConnected'
import { isPieceGone, showPiece } from '../../tv/showPiece'
import { couldNotConnectMessage } from '../../tv/sendTarget'
import { StepProgress } from './StepProgress'
import styles from './SendCards.module.css'

/** After an upload: whether the TV should show the picture now. */
export function ShowOnTvPrompt() {
  const isVisible = useStoreState((state) => state.imageSelectionPrompt.visible)
  return isVisible && <Prompt />
}

function Prompt() {
  const prompt = useStoreState((state) => state.imageSelectionPrompt)
  const hide = useStoreActions((actions) => actions.imageSelectionPrompt.hide)
  const [busy, setBusy] = useState(false)
  const card = useRef<HTMLDivElement>(null)
  useFocusUnlessTyping(card)

  useEffect(() => {
    if (busy) return
    const onKey = (event: KeyboardEvent) => event.key === 'Escape' && !event.defaultPrevented && hide()
    const onPress = ({ target }: PointerEvent) => !card.current?.contains(target as Node) && hide()
    document.addEventListener('keydown', onKey)
    document.addEventListener('pointerdown', onPress)
    return () => {
      document.removeEventListener('keydown', onKey)
      document.removeEventListener('pointerdown', onPress)
    }
  }, [busy, hide])

  const show = async () => {
    const { tv, tvName, contentId, categoryId, version } = prompt
    if (!contentId) return
    setBusy(true)
    try {
      await withConnectionInUse(() => selectOn(tv, contentId, categoryId, version))
      toast.success(`Showing on ${tvName}`)
      hide()
    } catch (error) {
      console.error('Failed to select uploaded image:', error)
      if (isPieceGone(error)) {
        toast.error(PIECE_GONE)
        hide()
      } else toast.error("Couldn't show it on the TV")
    } finally {
      setBusy(false)
    }
  }

  const { tvName, previewUrl, orientation, alreadyThere } = prompt
  return (
    <div ref={card} tabIndex={-1} className={styles.prompt}>
      <StepProgress
        className={styles.card}
        current={1}
        total={1}
        complete
        tvName={tvName}
        previewUrl={previewUrl}
        orientation={orientation}
        alreadyThere={alreadyThere}
        hint={
          alreadyThere
            ? "It was already in the TV's library, so nothing new was sent."
            : 'Showing it now pauses a slideshow if one is running.'
        }
        actions={
          <>
            <Button variant="quiet" disabled={busy} onClick={() => hide()}>
              Not now
            </Button>
            <Button variant="primary" busy={busy} onClick={() => void show()}>
              {busy ? 'Showing…' : 'Show on TV'}
            </Button>
          </>
        }
      />
    </div>
  )
}

/** Content ids repeat from TV to TV: on another one, this would show another picture. */
async function selectOn(
  tv: WindowTv | null,
  contentId: string,
  categoryId: string | null,
  version: string | null,
): Promise<void> {
  const { error } = tv ? await ensureTvConnected([tv]) : {}
  if (error) throw new Error(couldNotConnectMessage(tv))
  await showPiece(contentId, categoryId, version)
}

/** The buttons are the next stop of the Tab key, but nobody loses the field that they are writing in. */
function useFocusUnlessTyping(element: React.RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const before = document.activeElement
    const own = element.current
    if (!own || before?.matches('input, textarea, [contenteditable]')) return
    own.focus({ preventScroll: true })
    return () => {
      if (before instanceof HTMLElement && own.contains(document.activeElement)) before.focus()
    }
  }, [element])
}

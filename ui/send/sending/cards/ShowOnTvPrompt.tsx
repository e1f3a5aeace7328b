import { useState } from 'react'
import toast from 'react-hot-toast'
import { hasCode, PIECE_GONE_MESSAGE } from '../../../../shared/errorCodes'
import { tvNameOf } from '../../../../shared/tvName'
import { Button } from '../../../parts/Button'
import { useStoreActions, useStoreState } from '../../../appStore'
import { useCurrentRecordOf } from '../../../tv/currentRecordOf'
import { connectTvAndShowPiece } from '../../../tv/showPieceOnConnectedTv'
import { PromptCard } from './PromptCard'

/** Asks after a send whether the TV should show the picture now. */
export function ShowOnTvPrompt() {
  const { visible, turn } = useStoreState((state) => state.showOnTvPrompt)
  return visible && <Prompt key={turn} />
}

function Prompt() {
  const prompt = useStoreState((state) => state.showOnTvPrompt)
  const tv = useCurrentRecordOf(prompt.tv)
  const tvName = tv ? tvNameOf(tv) : 'your TV'
  const { hide: hidePrompt } = useStoreActions((actions) => actions.showOnTvPrompt)
  const hide = () => hidePrompt(prompt.turn)
  const [busy, setBusy] = useState(false)

  const show = async () => {
    const { contentId, categoryId, version } = prompt
    if (!tv || !contentId) return
    setBusy(true)
    try {
      await connectTvAndShowPiece(tv, { contentId, categoryId, version })
      toast.success(`Showing on ${tvName}`)
      hide()
    } catch (error) {
      console.error('Failed to select uploaded image:', error)
      const isGone = hasCode(error, 'PIECE_GONE')
      toast.error(isGone ? PIECE_GONE_MESSAGE : "Couldn't show it on the TV")
      if (isGone) hide()
    } finally {
      setBusy(false)
    }
  }

  const { previewUrl, orientation, alreadyThere } = prompt
  return (
    <PromptCard
      staysOpen={busy}
      onClose={hide}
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
          <Button variant="quiet" disabled={busy} onClick={hide}>
            Not now
          </Button>
          <Button variant="primary" busy={busy} onClick={() => void show()}>
            {busy ? 'Showing…' : 'Show on TV'}
          </Button>
        </>
      }
    />
  )
}

import { useState } from 'react'
import { createPortal } from 'react-dom'
import toast from 'react-hot-toast'
import type { TvPresence } from '../../../shared/bridge/sending'
import { PIECE_GONE } from '../../../shared/pieceGone'
import { Button } from '../../parts/Button'
import { withConnectionInUse } from '../../tv/connectionInUse'
import { showPieceOn } from '../../tv/showPiece'
import { tvNameOf, tvOrientationOr } from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { toUserMessage } from '../../window/toUserMessage'
import { artPreviewUrl } from '../framing/artPreviewUrl'
import { PromptCard } from '../sending/PromptCard'
import { sendCardsId } from '../sending/SendCards'
import type { SendToRequest } from './sendTo'

export interface AlreadyOnTv {
  tv: WindowTv
  entry: TvPresence
  request: SendToRequest
}

interface AlreadyOnTvPromptProps extends AlreadyOnTv {
  onClose(): void
  onSendAgain(): void
}

/** In place of a send: the TV has the artwork, and can show it at once. */
export function AlreadyOnTvPrompt({ tv, entry, request, onClose, onSendAgain }: AlreadyOnTvPromptProps) {
  const [state, setState] = useState<'ready' | 'showing' | 'missing'>('ready')
  const name = tvNameOf(tv)
  const isShowing = state === 'showing'
  const isMissing = state === 'missing'

  const show = async () => {
    setState('showing')
    try {
      await withConnectionInUse(() => showPieceOn(tv, { ...entry, contentId: entry.contentId! }))
      toast.success(`Showing on ${name}`)
      onClose()
    } catch (error) {
      console.error("[SendTo] The tracked copy couldn't be shown:", error)
      setState(isRefusal(error) ? 'missing' : 'ready')
      if (!isRefusal(error)) toast.error(`Couldn't reach ${name}`)
    }
  }

  return createPortal(
    <PromptCard
      busy={isShowing}
      onClose={onClose}
      tvName={name}
      previewUrl={artPreviewUrl(request.images[0]!)}
      orientation={tvOrientationOr(tv, 'landscape')}
      alreadyThere
      eyebrowText={isMissing ? 'No longer on' : null}
      error={isMissing ? `It's no longer on ${name}. Send it again to put it back.` : null}
      hint="It's already in the TV's library, so there's nothing to upload."
      actions={
        <>
          <Button variant="quiet" disabled={isShowing} onClick={onClose}>
            Not now
          </Button>
          <Button variant={isMissing ? 'primary' : 'plain'} disabled={isShowing} onClick={onSendAgain}>
            Send again
          </Button>
          {!isMissing && (
            <Button variant="primary" busy={isShowing} onClick={() => void show()}>
              {isShowing ? 'Showing…' : 'Show on TV'}
            </Button>
          )}
        </>
      }
    />,
    document.getElementById(sendCardsId) ?? document.body,
  )
}

/** The TV has answered, and doesn't have the piece. Everything else may work the next time. */
const isRefusal = (error: unknown) =>
  [PIECE_GONE, 'TV returned an error', 'TV error code:'].some((text) => toUserMessage(error).startsWith(text))

import { useState } from 'react'
import { createPortal } from 'react-dom'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import { tvNameOf } from '../../../shared/tvName'
import { Button } from '../../parts/Button'
import { connectTvAndShowPiece } from '../../tv/showPieceOnConnectedTv'
import { tvOrientationOr } from '../../tv/tvOrientation'
import { thumbnailSrc } from '../../window/imageUrls'
import type { WindowTv } from '../../window/savedTvs'
import { PromptCard } from '../sending/cards/PromptCard'
import { sendCardsId } from '../sending/cards/SendCardsCorner'
import { hasCode } from '../../../shared/errorCodes'

interface AlreadyOnTvPromptProps {
  isOpen: boolean
  tv: WindowTv
  entry: TvPresence
  image: Artwork
  /** Called with the TV if the artwork should be sent again, otherwise with null. */
  answer(tv: WindowTv | null): void
}

/**
 * A card that appears if the user sends an artwork to a TV that already has it. It offers to show the artwork, or to
 * send it again.
 */
export function AlreadyOnTvPrompt({ isOpen, tv, entry, image, answer }: AlreadyOnTvPromptProps) {
  const [isShowing, setShowing] = useState(false)
  /** The message that the TV no longer has the artwork. Null unless showing the artwork has failed for this reason. */
  const [missing, setMissing] = useState<string | null>(null)
  const name = tvNameOf(tv)
  const onClose = () => answer(null)
  if (!isOpen) return null

  const show = async () => {
    setShowing(true)
    try {
      await connectTvAndShowPiece(tv, { ...entry, contentId: entry.contentId!, version: entry.version })
      toast.success(`Showing on ${name}`)
      onClose()
    } catch (error) {
      console.error("[SendTo] The tracked copy couldn't be shown:", error)
      // Some TVs refuse to show a piece that they no longer have.
      if (hasCode(error, 'PIECE_GONE', 'TV_REFUSED')) {
        setMissing(`It's no longer on ${name}. Send it again to put it back.`)
      } else toast.error(`Couldn't reach ${name}`)
      setShowing(false)
    }
  }

  return createPortal(
    <PromptCard
      staysOpen={isShowing}
      onClose={onClose}
      tvName={name}
      previewUrl={thumbnailSrc(image)}
      orientation={tvOrientationOr(tv, 'landscape')}
      alreadyThere
      heading={missing ? 'No longer on' : null}
      error={missing}
      hint="It's already in the TV's library, so there's nothing to upload."
      actions={
        <>
          <Button variant="quiet" disabled={isShowing} onClick={onClose}>
            Not now
          </Button>
          <Button variant={missing ? 'primary' : 'plain'} disabled={isShowing} onClick={() => answer(tv)}>
            Send again
          </Button>
          {!missing && (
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

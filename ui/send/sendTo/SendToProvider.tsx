import { useCallback, useRef, type ReactNode } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { Wall } from '../../../shared/bridge/settings'
import { tvKeyOf } from '../../../shared/tvKeys'
import { useQuestions } from '../../parts/useQuestions'
import { useGo } from '../../window/navigation'
import { wallPath } from '../../walls/wallPath'
import type { WindowTv } from '../../window/savedTvs'
import { useStore } from '../../appStore'
import { doubleClickMs } from '../sending/PromptCard'
import { announceSentOrAlreadyThere } from '../sending/sendResults'
import { AlreadyOnTvPrompt } from './AlreadyOnTvPrompt'
import { findTvsWithArtwork, noPresences, presenceOn } from './tvsWithArtwork'
import { canSendToWall, groupSendTargets } from './sendTargets'
import { SendToContext, type AskForTv } from './sendToContext'
import { SendToModal } from './SendToModal'

/** Provides the function that `useAskForTv` returns, and renders its questions. */
export function SendToProvider({ children }: { children: ReactNode }) {
  const { getState, getActions } = useStore()
  const go = useGo()
  const { ask, question } = useQuestions()
  /** The pictures that the user wanted to send last. */
  const latest = useRef<readonly Artwork[]>([])
  /**
   * The pictures that were clicked a moment ago, if they are sent without asking for a TV. The second click of a
   * double-click doesn't send them again.
   */
  const justClicked = useRef(new Set<string>())

  const askForTv = useCallback<AskForTv>(
    async (given, chosenTv) => {
      const images = given.filter((image) => image != null)
      if (images.length === 0) return null
      const { tvManagement, walls, primaryTvKey } = getState()
      const tvs = tvManagement.selectedTVs
      if (tvs.length === 0) {
        toast.error('No TVs saved. Add a TV in Settings first.')
        return null
      }
      const isWallOffered =
        canSendToWall(images) && groupSendTargets(tvs, walls.items, primaryTvKey.value).walls.length > 0
      const onlyTv = chosenTv ?? (tvs.length === 1 && !isWallOffered ? tvs[0]! : null)
      const clicked = JSON.stringify(images.map(({ source, id }) => [source, id]))
      if (onlyTv) {
        if (justClicked.current.has(clicked)) return null
        justClicked.current.add(clicked)
      }
      latest.current = images

      const lookup = images.length === 1 ? findTvsWithArtwork(images[0]!) : Promise.resolve(noPresences)
      const target =
        onlyTv ??
        (await ask<WindowTv | Wall>((props) => <SendToModal {...props} images={images} lookup={lookup} />))
      if (!target) return null
      if ('panels' in target) {
        go(wallPath(target), { state: { sendImages: images } })
        return null
      }
      getActions().sendTargetTvKey.set(tvKeyOf(target))

      const entry = presenceOn(target, await lookup)
      setTimeout(() => justClicked.current.delete(clicked), doubleClickMs)
      if (!entry) return { tv: target, isAgain: false }
      if (latest.current === images) {
        const tv = await ask<WindowTv>((props) => (
          <AlreadyOnTvPrompt {...props} tv={target} entry={entry} image={images[0]!} />
        ))
        return tv && { tv, isAgain: true }
      }
      // The user has already begun to send something else, so only a message appears.
      announceSentOrAlreadyThere(target, { skippedDuplicate: true })
      return null
    },
    [getState, getActions, go, ask],
  )
  return (
    <SendToContext value={askForTv}>
      {children}
      {question}
    </SendToContext>
  )
}

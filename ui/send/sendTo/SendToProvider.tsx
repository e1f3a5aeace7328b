import type { State } from 'easy-peasy'
import { useCallback, useRef, type ReactNode } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { Wall } from '../../../shared/bridge/settings'
import { tvKeyOf } from '../../../shared/tvKeys'
import { useAskUser } from '../../parts/hooks/useAskUser'
import { useGo } from '../../window/history/navigation'
import { wallPath } from '../../walls/wallPath'
import type { WindowTv } from '../../window/savedTvs'
import { useStore } from '../../appStore'
import type { StoreModel } from '../../storeModel'
import { doubleClickMs } from '../sending/cards/PromptCard'
import { announceSentOrAlreadyThere } from '../sending/sendResults'
import { AlreadyOnTvPrompt } from './AlreadyOnTvPrompt'
import { findArtworkPresenceByTv, noPresences, artworkPresenceOnTv } from './tvsWithArtwork'
import { isSingleCollage, groupTvsByNonEmptyWall } from './sendTargets'
import { SendToContext, type AskForTv, type SendTarget } from './sendToContext'
import { SendToModal } from './SendToModal'

/** Provides the function that `useAskForTvToSendTo` returns, and renders its questions. */
export function SendToProvider({ children }: { children: ReactNode }) {
  const { getState, getActions } = useStore()
  const go = useGo()
  const { ask, question } = useAskUser()
  const beginSending = useDoubleClickGuard()
  /** The pictures of the latest request. An older request that is still running asks nothing more. */
  const latest = useRef<readonly Artwork[]>([])

  /** If the TV has the picture already, asks whether to show it or to send it again. */
  const confirmSendTo = useCallback(
    async (
      tv: WindowTv,
      images: readonly Artwork[],
      entry: TvPresence | null,
    ): Promise<SendTarget | null> => {
      if (!entry) return { tv, isAgain: false }
      if (latest.current !== images) {
        // The user has already begun to send something else, so only a message appears.
        announceSentOrAlreadyThere(tv, { skippedDuplicate: true })
        return null
      }
      const confirmed = await ask<WindowTv>((props) => (
        <AlreadyOnTvPrompt {...props} tv={tv} entry={entry} image={images[0]!} />
      ))
      return confirmed && { tv: confirmed, isAgain: true }
    },
    [ask],
  )

  const askForTv = useCallback<AskForTv>(
    async (given, chosenTv) => {
      const images = given.filter((image) => image != null)
      if (images.length === 0) return null
      if (getState().tvManagement.selectedTVs.length === 0) {
        toast.error('No TVs saved. Add a TV in Settings first.')
        return null
      }
      const onlyTv = chosenTv ?? findOnlyTarget(getState(), images)
      const endSending = onlyTv && beginSending(images)
      if (onlyTv && !endSending) return null
      latest.current = images

      const lookup = images.length === 1 ? findArtworkPresenceByTv(images[0]!) : Promise.resolve(noPresences)
      const target =
        onlyTv ??
        (await ask<WindowTv | Wall>((props) => <SendToModal {...props} images={images} lookup={lookup} />))
      if (!target) return null
      if ('panels' in target) {
        go(wallPath(target), { state: { sendImages: images } })
        return null
      }
      getActions().sendTargetTvKey.set(tvKeyOf(target))
      const entry = artworkPresenceOnTv(target, await lookup)
      endSending?.()
      return confirmSendTo(target, images, entry)
    },
    [getState, getActions, go, ask, beginSending, confirmSendTo],
  )
  return (
    <SendToContext value={askForTv}>
      {children}
      {question}
    </SendToContext>
  )
}

/** Returns the TV if there is only one and no wall, so that the user needn't be asked. */
function findOnlyTarget(
  { tvManagement, walls, primaryTvKey }: State<StoreModel>,
  images: readonly Artwork[],
): WindowTv | null {
  const [tv, ...others] = tvManagement.selectedTVs
  if (!tv || others.length > 0) return null
  const offered = groupTvsByNonEmptyWall([tv], walls.items, primaryTvKey.value)
  return !isSingleCollage(images) && offered.walls.length > 0 ? null : tv
}

/**
 * If there is only one TV, no dialog opens, so the second click of a double-click would send the pictures again. Call
 * the returned function at each click. It returns null if the click must be ignored. Otherwise, it returns a function
 * to call when the send begins. The same pictures can be sent again a moment later.
 */
function useDoubleClickGuard() {
  const justClicked = useRef(new Set<string>())
  return useCallback((images: readonly Artwork[]): (() => void) | null => {
    const clicked = JSON.stringify(images.map(({ source, id }) => [source, id]))
    if (justClicked.current.has(clicked)) return null
    justClicked.current.add(clicked)
    return () => setTimeout(() => justClicked.current.delete(clicked), doubleClickMs)
  }, [])
}

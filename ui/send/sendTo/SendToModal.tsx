import { useEffect, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { TvConnectionState } from '../../../shared/bridge/tv'
import type { Wall } from '../../../shared/bridge/settings'
import { ChoiceButton } from '../../parts/ChoiceButton'
import { joinClassNames } from '../../parts/joinClassNames'
import { Dialog } from '../../parts/Dialog'
import { useTvLiveStates, type TvLiveStates } from '../../tv/connection/useTvLiveStates'
import { SingleTvIcon, WallIcon } from '../../parts/WallIcon'
import { type WindowTv } from '../../window/savedTvs'
import { useStoreState } from '../../appStore'
import { noPresences, artworkPresenceOnTv, type Presences } from './tvsWithArtwork'
import { isSingleCollage, groupTvsByNonEmptyWall } from './sendTargets'
import styles from './SendToModal.module.css'
import { tvKeyOf } from '../../../shared/tvKeys'
import { tvNameOf } from '../../../shared/tvName'

interface SendToModalProps {
  isOpen: boolean
  images: readonly Artwork[]
  /** The TVs that have the picture already. */
  lookup: Promise<Presences>
  answer(target: WindowTv | Wall | null): void
}

/** The dialog that asks which TV or wall gets the pictures. */
export const SendToModal = ({ isOpen, ...panel }: SendToModalProps) => (
  <Dialog isOpen={isOpen} title="Send to" size="small" onClose={() => panel.answer(null)}>
    <SendToPanel {...panel} />
  </Dialog>
)

function SendToPanel({ images, lookup, answer }: Omit<SendToModalProps, 'isOpen'>) {
  const presences = usePresences(lookup)
  const saved = useStoreState((state) => state.tvManagement.selectedTVs)
  const savedWalls = useStoreState((state) => state.walls.items)
  const primaryKey = useStoreState((state) => state.primaryTvKey.value)
  const liveStates = useTvLiveStates({ withArt: false })
  const { loose, walls } = groupTvsByNonEmptyWall(saved, savedWalls, primaryKey)
  const isWallOffered = !isSingleCollage(images)

  const rows = (tvs: WindowTv[]) =>
    tvs.map((tv) => (
      <li key={tvKeyOf(tv)}>
        <SendToTvRow
          tv={tv}
          state={connectionStateOf(tv, liveStates)}
          isThere={artworkPresenceOnTv(tv, presences) !== null}
          onChoose={answer}
        />
      </li>
    ))
  return (
    <>
      <p className={styles.message}>
        {images.length === 1
          ? 'Choose a TV or wall for this artwork.'
          : `Choose a TV or wall for these ${images.length} artworks.`}
      </p>
      {loose.length > 0 && <ul className={styles.tvs}>{rows(loose)}</ul>}
      {walls.map(({ wall, tvs }) => (
        <section key={wall.id} className={styles.wall} aria-label={wall.name}>
          {isWallOffered ? (
            <SendToWallRow
              wall={wall}
              states={tvs.map((tv) => connectionStateOf(tv, liveStates))}
              onChoose={answer}
            />
          ) : (
            <h3>{wall.name}</h3>
          )}
          <ul className={joinClassNames(styles.tvs, isWallOffered && styles.nested)}>{rows(tvs)}</ul>
        </section>
      ))}
    </>
  )
}

function usePresences(lookup: Promise<Presences>) {
  const [known, setKnown] = useState(noPresences)
  useEffect(() => {
    let isCurrent = true
    void lookup.then((found) => isCurrent && setKnown(found))
    return () => void (isCurrent = false)
  }, [lookup])
  return known
}

const connectionStateOf = (tv: WindowTv, live: TvLiveStates) => live[tvKeyOf(tv) ?? '']?.state

const stateLabels: { [state in TvConnectionState]?: string } = {
  authorized: 'Connected',
  'pre-check': 'Connecting…',
  connecting: 'Connecting…',
  awaiting_authorization: 'Allow on TV',
}

interface SendToTvRowProps {
  tv: WindowTv
  state: TvConnectionState | undefined
  isThere: boolean
  onChoose(tv: WindowTv): void
}

function SendToTvRow({ tv, state, isThere, onChoose }: SendToTvRowProps) {
  const label = (state && stateLabels[state]) ?? 'Offline · connects when you send'
  return (
    <ChoiceButton
      icon={<SingleTvIcon orientation={tv.orientation} />}
      isConnected={state === 'authorized'}
      name={tvNameOf(tv)}
      detail={isThere ? `Already on this TV · ${label}` : label}
      onClick={() => onChoose(tv)}
    />
  )
}

interface SendToWallRowProps {
  wall: Wall
  states: (TvConnectionState | undefined)[]
  onChoose(wall: Wall): void
}

function SendToWallRow({ wall, states, onChoose }: SendToWallRowProps) {
  const connected = states.filter((state) => state === 'authorized').length
  const isWhole = connected === states.length
  return (
    <ChoiceButton
      icon={<WallIcon panels={wall.panels} />}
      isConnected={isWhole}
      name={wall.name}
      detail={`Whole wall · ${states.length} ${states.length === 1 ? 'TV' : 'TVs'}, ${isWhole ? 'all' : connected} connected`}
      onClick={() => onChoose(wall)}
    />
  )
}

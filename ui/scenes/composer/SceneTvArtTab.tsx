import { useEffect, useMemo, useRef, useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { SceneTvArt, SceneTvPiece } from '../../../shared/bridge/scenesAndWalls'
import { hasCode } from '../../../shared/errorCodes'
import { ArtGrid } from '../../browse/grid/ArtGrid'
import { hostBridge } from '../../bridge'
import { Spinner } from '../../parts/Spinner'
import { toUserMessage } from '../../window/toUserMessage'
import type { ComposerTv, SceneSlot } from './sceneForm'
import { queueThumbnailLoad } from './queueThumbnailLoad'
import styles from './SceneArtPicker.module.css'

interface SceneTvArtTabProps {
  tv: ComposerTv
  connected: boolean
  onChoose(slot: SceneSlot): void
}

/** New thumbnails are shown together after this time, so that the grid isn't rendered again for each one. */
const SHOWN_TOGETHER_MS = 120
const noAnswer = 'it gave no answer'

/** The art on a TV: first the current piece, then the others with the latest first. */
export function SceneTvArtTab({ tv, connected, onChoose }: SceneTvArtTabProps) {
  const { tvKey, name } = tv
  const { pieces, current, failure, thumbnails, loadFirst } = useTvPieces(tvKey, connected)
  const images = useMemo(
    () =>
      pieces?.map(({ contentId, title, width, height }): Artwork => ({
        id: contentId,
        original: null,
        title: title || contentId,
        width,
        height,
      })),
    [pieces],
  )

  if (!connected) {
    return (
      <p className={styles.note}>
        {name} isn&apos;t connected, so its library can&apos;t be read. Turn it on, or pick art from a
        collection: it&apos;s sent the first time you show the scene.
      </p>
    )
  }
  if (failure) {
    return (
      <p className={styles.note}>
        Couldn&apos;t read {name}&apos;s library: {failure}
      </p>
    )
  }
  if (!images || !pieces) return <Spinner label="Loading" size={28} />
  if (images.length === 0) return <p className={styles.note}>{name} has no art in its library yet.</p>
  return (
    <ArtGrid
      pickOnly
      images={images}
      getImageUrl={({ id }) => thumbnails.get(String(id))}
      getNote={({ id }) => (id === current ? 'Showing now' : null)}
      onRendered={(rendered) => loadFirst(rendered.map(({ id }) => String(id)))}
      onSelect={(_event, { id }) => {
        const piece = pieces.find(({ contentId }) => contentId === id)
        if (!piece) return
        const { contentId, categoryId, version } = piece
        onChoose({ kind: 'tv', contentId, categoryId, version, thumb: thumbnails.get(contentId) ?? null })
      }}
    />
  )
}

/** Puts the current piece first, then the others with the latest first. TVs list the latest piece last. */
export function sortCurrentThenLatest({ items, current }: SceneTvArt): SceneTvPiece[] {
  const latestFirst = new Map([...items].reverse().map((piece) => [piece.contentId, piece]))
  const shown = current === null ? undefined : latestFirst.get(current)
  const others = [...latestFirst.values()].filter((piece) => piece !== shown)
  return shown ? [shown, ...others] : others
}

function useTvPieces(tvKey: string, connected: boolean) {
  const [tvArt, setTvArt] = useState<{ pieces: SceneTvPiece[]; current: string | null } | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const [thumbnails, setThumbnails] = useState<ReadonlyMap<string, string>>(new Map())
  /** The pieces whose thumbnails are loaded first. A TV with a thousand pieces needs minutes to send all thumbnails. */
  const first = useRef<readonly string[]>([])

  useEffect(() => {
    setTvArt(null)
    setFailure(null)
    setThumbnails(new Map())
    if (!connected) return
    let isOpen = true
    let arrived: [string, string][] = []
    const showing = window.setInterval(() => {
      if (arrived.length === 0) return
      const news = arrived
      arrived = []
      setThumbnails((known) => new Map([...known, ...news]))
    }, SHOWN_TOGETHER_MS)

    hostBridge.scenes.tvLibrary(tvKey).then(
      (tvArt) => {
        if (!isOpen) return
        const pieces = sortCurrentThenLatest(tvArt)
        setTvArt({ pieces, current: tvArt.current })
        const waiting = new Map(pieces.map(({ contentId, version }) => [contentId, version]))
        const loadNext = async () => {
          const contentId = [...first.current, ...waiting.keys()].find((id) => waiting.has(id))!
          const version = waiting.get(contentId)
          waiting.delete(contentId)
          const thumbnail = await hostBridge.scenes.tvThumbnail(tvKey, contentId, version)
          if (thumbnail) arrived.push([contentId, thumbnail])
        }
        for (const _ of pieces) void queueThumbnailLoad(loadNext, () => isOpen)
      },
      (error: unknown) => {
        if (!isOpen) return
        // The message already says that the TV's library can't be read, and this error's own text would repeat it.
        const isSilent = hasCode(error, 'ART_LIST_UNAVAILABLE')
        setFailure(isSilent ? noAnswer : toUserMessage(error, noAnswer))
      },
    )
    return () => {
      isOpen = false
      window.clearInterval(showing)
    }
  }, [tvKey, connected])

  return {
    pieces: tvArt?.pieces ?? null,
    current: tvArt?.current ?? null,
    failure,
    thumbnails,
    loadFirst: (contentIds: readonly string[]) => void (first.current = contentIds),
  }
}

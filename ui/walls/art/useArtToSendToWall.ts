import { useCallback, useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import type { WallPanel } from '../../../shared/bridge/settings'
import { thumbnailUrlOf } from '../../window/imageUrls'
import { deleteStagedFiles, createStagedArt } from './createStagedArt'
import { noArt, clearAfterSend, keepArtOnlyFor, type StagedArt, type WallArt } from './wallArt'

/** A picture that is being loaded for the tray. */
export interface Preparing {
  key: string
  thumbnail: string | null
  isDone: boolean
}

export type ChangeArt = (step: (art: WallArt) => WallArt) => void

/**
 * The art for the next send to a wall with these TVs. A picture's temporary file is deleted when the picture is no
 * longer in the tray and no send is running.
 */
export function useArtToSendToWall(panels: readonly WallPanel[]) {
  const [chosen, setArt] = useState(noArt)
  const art = keepArtOnlyFor(
    chosen,
    panels.map(({ tvKey }) => tvKey),
  )
  if (art !== chosen) setArt(art)
  const [preparing, setPreparing] = useState<readonly Preparing[]>([])
  const [files] = useState(() => new StagedFiles())
  const staging = useRef(0)

  useEffect(() => files.keepOnly(art.staged), [files, art.staged])
  useEffect(
    () => () => {
      staging.current++
      files.keepOnly([])
    },
    [files],
  )

  /** Replaces the art in the tray, if at least one of the new pictures can be loaded. */
  const stage = useCallback(async (artworks: readonly Artwork[]) => {
    const turn = ++staging.current
    const isCurrent = () => turn === staging.current
    setPreparing(
      artworks.map((artwork, index) => ({
        key: `${index}`,
        thumbnail: thumbnailUrlOf(artwork),
        isDone: false,
      })),
    )
    const staged: StagedArt[] = []
    for (const [index, artwork] of artworks.entries()) {
      const piece = await createStagedArt(artwork)
      if (piece) staged.push(piece)
      // Deletes the copies if the screen was closed, or if the user has chosen other pictures meanwhile.
      if (!isCurrent()) return deleteStagedFiles(staged)
      setPreparing((all) => all.map((one, place) => (place === index ? { ...one, isDone: true } : one)))
    }
    const lost = artworks.length - staged.length
    if (lost > 0) {
      toast.error(lost === 1 ? "One artwork couldn't be loaded." : `${lost} artworks couldn't be loaded.`)
    }
    if (staged.length > 0) setArt({ ...noArt, staged })
    setPreparing([])
  }, [])

  return {
    art,
    change: setArt satisfies ChangeArt as ChangeArt,
    preparing,
    stage,
    clearAfterSend: useCallback((sent: WallArt) => setArt((art) => clearAfterSend(art, sent)), []),
    /** Runs a send, and keeps the temporary files until the send has ended. */
    whileSending: files.whileSending,
  }
}

export type OpenWallArt = ReturnType<typeof useArtToSendToWall>

/** Manages the copies that were made for the tray. A send may still need files that the tray no longer contains. */
class StagedFiles {
  private held: readonly StagedArt[] = []
  private unwanted: StagedArt[] = []
  private sends = 0

  keepOnly(staged: readonly StagedArt[]): void {
    this.unwanted.push(...this.held.filter((piece) => !staged.includes(piece)))
    this.held = staged
    this.deleteUnwanted()
  }

  whileSending = async <T>(send: () => Promise<T>): Promise<T> => {
    this.sends++
    try {
      return await send()
    } finally {
      this.sends--
      this.deleteUnwanted()
    }
  }

  private deleteUnwanted(): void {
    if (this.sends === 0) deleteStagedFiles(this.unwanted.splice(0))
  }
}

import { useCallback, useEffect, useRef, useState } from 'react'
import toast from 'react-hot-toast'
import type { Artwork } from '../../../shared/artwork'
import { deleteStaged, stageArt, thumbnailOf } from './stageArt'
import { clearArt, noArt, type StagedArt, type WallArt } from './wallArt'

/** A picture on its way into the tray. */
export interface Preparing {
  key: string
  thumbnail: string | null
  isDone: boolean
}

export type ChangeArt = (step: (art: WallArt) => WallArt) => void

/** The art that lies ready for a wall. Its files are deleted once nothing shows or sends them. */
export function useWallArt() {
  const [art, setArt] = useState(noArt)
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

  /** Takes the place of what was staged before, if any of the pictures can be had. */
  const stage = useCallback(async (artworks: readonly Artwork[]) => {
    const turn = ++staging.current
    const isCurrent = () => turn === staging.current
    setPreparing(
      artworks.map((artwork, index) => ({ key: `${index}`, thumbnail: thumbnailOf(artwork), isDone: false })),
    )
    const staged: StagedArt[] = []
    for (const [index, artwork] of artworks.entries()) {
      const piece = await stageArt(artwork)
      if (piece) staged.push(piece)
      // The screen has gone, or other pictures have come.
      if (!isCurrent()) return deleteStaged(staged)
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
    /** After a send; what has been staged since stays. */
    clearSent: useCallback(
      (sent: WallArt) => setArt((art) => (art.staged === sent.staged ? clearArt(art) : art)),
      [],
    ),
    /** While this goes on, the staged files stay. */
    whileSending: files.whileSending,
  }
}

export type OpenWallArt = ReturnType<typeof useWallArt>

/** The copies that have been made for the tray. A send may still read what the tray no longer holds. */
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
    if (this.sends === 0) deleteStaged(this.unwanted.splice(0))
  }
}

import type { CSSProperties } from 'react'
import type { Rect } from '../../../shared/frameMatting'
import { localCopyUrl } from '../../parts/pictureAddress'
import type { StagedArt } from './wallArt'
import styles from './WallArt.module.css'

export const TRAY_WIDTH_PX = 480
const SCREEN_WIDTH_PX = 1920

/** A staged picture on a screen: the part in the box, or as much of it as covers the screen. */
export function ArtPreview({ piece, box }: { piece: StagedArt; box?: Rect | null }) {
  const style: CSSProperties = box
    ? {
        left: `${(-100 * box.left) / box.width}%`,
        top: `${(-100 * box.top) / box.height}%`,
        width: `${(100 * piece.width) / box.width}%`,
        height: `${(100 * piece.height) / box.height}%`,
      }
    : { inset: 0, width: '100%', height: '100%', objectFit: 'cover' }
  return <Sharpening piece={piece} style={style} />
}

/** The tray has its small copy already: it stands in until the larger one is there. */
export function Sharpening({ piece, style, className }: SharpeningProps) {
  return [TRAY_WIDTH_PX, SCREEN_WIDTH_PX].map((width) => (
    <img
      key={`${piece.id} ${width}`}
      src={localCopyUrl(piece.path, width)}
      alt=""
      draggable={false}
      className={className ?? styles.part}
      style={style}
    />
  ))
}

interface SharpeningProps {
  piece: StagedArt
  style?: CSSProperties
  className?: string
}

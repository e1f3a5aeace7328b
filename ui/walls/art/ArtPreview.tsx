import type { CSSProperties } from 'react'
import type { Rect } from '../../../shared/frameMatting'
import { smallCopyAddress } from '../../parts/loadableAddress'
import type { StagedArt } from './wallArt'
import styles from './WallArt.module.css'

export const TRAY_PICTURE_WIDTH_PX = 480
const SCREEN_WIDTH_PX = 1920

/**
 * Art for the next send, drawn on a TV. `visiblePart` is the part of the picture to show. If it is missing, the
 * picture is cut so that it fills the TV's screen.
 */
export function ArtPreview({ piece, visiblePart }: { piece: StagedArt; visiblePart?: Rect | null }) {
  const style: CSSProperties = visiblePart
    ? {
        left: `${(-100 * visiblePart.left) / visiblePart.width}%`,
        top: `${(-100 * visiblePart.top) / visiblePart.height}%`,
        width: `${(100 * piece.width) / visiblePart.width}%`,
        height: `${(100 * piece.height) / visiblePart.height}%`,
      }
    : { inset: 0, width: '100%', height: '100%', objectFit: 'cover' }
  return <PictureOverThumbnail piece={piece} style={style} />
}

/**
 * Draws the large copy of a picture over the small copy, which the tray has loaded already. So the small one is visible
 * until the large one has loaded.
 */
export function PictureOverThumbnail({ piece, style }: PictureOverThumbnailProps) {
  return [TRAY_PICTURE_WIDTH_PX, SCREEN_WIDTH_PX].map((width) => (
    <img
      key={`${piece.id} ${width}`}
      src={smallCopyAddress(piece.path, width, piece.part)}
      alt=""
      draggable={false}
      className={styles.part}
      style={style}
    />
  ))
}

interface PictureOverThumbnailProps {
  piece: StagedArt
  style?: CSSProperties
}

/*
 * Draws a TV screen with a mat and places the artwork in each of its openings. The geometry for
 * the matte type and orientation gives the openings, and the picture's measured size gives the
 * area that they share. From both comes a rectangle per opening, in percent, so the preview scales
 * with its container. Nothing is kept between renders except what the size hook holds.
 */
import type { CSSProperties } from 'react'
import type { MatteColor } from '../../../shared/bridge/tv'
import { joinClassNames } from '../../parts/joinClassNames'
import { Picture } from '../../parts/Picture'
import { matteColorToHex } from './mattes'
import {
  getMatteGeometry,
  pictureAreaAcrossSlots,
  pictureRectInSlotIfSizeKnown,
  tvScreenAspect,
  slotSizeInPercent,
  type Rect,
} from './matteGeometry'
import { usePictureSizeOrPrevious } from './usePictureSizeOrPrevious'
import styles from './MattePreview.module.css'

interface MattePreviewProps {
  matteType?: string
  /** "#rrggbb", or a colour from the TV's own list. */
  matteColor?: string | MatteColor | null
  /**
   * Empty means no picture: the mat and its openings are still drawn, but nothing is placed in
   * them.
   */
  artworkSrc?: string
  /** Draws the TV's frame around the screen. */
  showBezel?: boolean
  portrait?: boolean
}

const defaultColor = '#e8e6e7'

function surfaceColor(color: MattePreviewProps['matteColor']): string {
  // The type of null is also "object", so this branch has to tell it from a real colour before
  // converting.
  if (typeof color === 'object') return color ? matteColorToHex(color) : defaultColor
  const hex = (color ?? '').trim().toLowerCase()
  // Other text than six hex digits after "#" gives the default: " #27354A " becomes "#27354a", but
  // the id "navy" is drawn in the default colour.
  return /^#[0-9a-f]{6}$/.test(hex) ? hex : defaultColor
}

/**
 * Serves both levels: an opening is placed within the screen, and the picture within its opening.
 */
const positionInPercent = ({ x, y, width, height }: Rect): CSSProperties => ({
  left: `${x}%`,
  top: `${y}%`,
  width: `${width}%`,
  height: `${height}%`,
})

/**
 * Draws a picture in a matte, as the TV shows it. `matteColor` is the colour itself, not its id such as "polar".
 * Mats by Orvella aren't drawn here, because they are part of the picture's file.
 */
export function MattePreview({
  matteType = 'modern',
  matteColor = null,
  artworkSrc = '',
  showBezel = true,
  portrait = false,
}: MattePreviewProps) {
  // Can be unknown at first, since the size is only there once the picture has loaded.
  const picture = usePictureSizeOrPrevious(artworkSrc)
  const geometry = getMatteGeometry(matteType, portrait)
  const aspect = tvScreenAspect(portrait)
  const area = pictureAreaAcrossSlots(geometry, picture, aspect)
  return (
    <span className={joinClassNames(showBezel && styles.bezel)}>
      <span
        className={joinClassNames(styles.screen, geometry.matVisible && styles.mat)}
        style={{
          aspectRatio: aspect,
          backgroundColor: geometry.matVisible ? surfaceColor(matteColor) : undefined,
        }}
      >
        {geometry.slots.map((slot, index) => {
          // Null leaves the opening empty. This happens without a picture, and also while a crop
          // depends on a size that isn't known yet, as with the three openings of "squares".
          const place = artworkSrc ? pictureRectInSlotIfSizeKnown(slot, area, picture, aspect) : null
          return (
            <span
              key={index}
              className={joinClassNames(
                styles.opening,
                geometry.matVisible && (slot.raised ? styles.raised : styles.cut),
              )}
              style={
                {
                  ...positionInPercent({ ...slot, ...slotSizeInPercent(slot, aspect) }),
                  '--opening-stroke': geometry.openingStroke,
                } as CSSProperties
              }
            >
              {place && (
                <Picture
                  src={artworkSrc}
                  alt=""
                  eager
                  className={styles.picture}
                  style={positionInPercent(place)}
                />
              )}
            </span>
          )
        })}
      </span>
    </span>
  )
}

/*
 * Renders artwork behind one of the TV's mats, with an optional bezel and a caller's class on the
 * outer element. Matte type and orientation decide the openings, and the picture's size decides
 * which part of it shows through each one. All positions are percentages of the surrounding box,
 * so the caller sets the size and the layout follows. A type without a visible mat gets neither a
 * surface colour nor edges around its openings.
 */
import type { CSSProperties } from 'react'
import type { MatteColor } from '../../../shared/bridge/tv'
import { classes } from '../../parts/classes'
import { Picture } from '../../parts/Picture'
import { tvMatteColorToHex } from './tvMattes'
import {
  getTvMatteGeometry,
  sharedPictureArea,
  pictureInOpening,
  tvScreenAspect,
  openingSizeInPercent,
  type Rect,
} from './tvMatteGeometry'
import { usePictureSize } from './usePictureSize'
import styles from './TvMattePreview.module.css'

interface TvMattePreviewProps {
  matteType?: string
  /** "#rrggbb", or a colour from the TV's own list. */
  matteColor?: string | MatteColor | null
  artworkSrc?: string
  /**
   * Given to the first opening only. The others show the same picture, so they get an empty text
   * and a screen reader doesn't repeat it.
   */
  alt?: string
  /** Draws the TV's frame around its screen. */
  showBezel?: boolean
  portrait?: boolean
  className?: string
}

const usualColor = '#e8e6e7'

function surfaceColor(color: TvMattePreviewProps['matteColor']): string {
  // A colour object from the TV is converted to hex. Null is an object as well in JavaScript and
  // has to be caught here.
  if (typeof color === 'object') return color ? tvMatteColorToHex(color) : usualColor
  const hex = (color ?? '').trim().toLowerCase()
  // Only the full form with six digits passes, after trimming and lowering the case. "#fff" or a
  // colour's name ends in the usual colour.
  return /^#[0-9a-f]{6}$/.test(hex) ? hex : usualColor
}

/**
 * Takes plain percentages. For an opening, the width and height are first replaced by those of
 * openingSizeInPercent, while x and y stay as the geometry has them.
 */
const placed = ({ x, y, width, height }: Rect): CSSProperties => ({
  left: `${x}%`,
  top: `${y}%`,
  width: `${width}%`,
  height: `${height}%`,
})

/** A picture as the TV shows it in one of its built-in mats. */
export function TvMattePreview({
  matteType = 'modern',
  matteColor = null,
  artworkSrc = '',
  alt = '',
  showBezel = true,
  portrait = false,
  className,
}: TvMattePreviewProps) {
  const picture = usePictureSize(artworkSrc)
  const geometry = getTvMatteGeometry(matteType, portrait)
  const aspect = tvScreenAspect(portrait)
  // Worked out once for all openings, so that they can show parts of one picture instead of each
  // starting afresh.
  const area = sharedPictureArea(geometry, picture, aspect)
  return (
    <span className={classes(showBezel && styles.bezel, className)}>
      <span
        className={classes(styles.screen, geometry.isMatteVisible && styles.mat)}
        style={{
          aspectRatio: aspect,
          backgroundColor: geometry.isMatteVisible ? surfaceColor(matteColor) : undefined,
        }}
      >
        {geometry.openings.map((slot, index) => {
          // Without a source there is nothing to place. A null result draws the opening without a
          // picture in it.
          const place = artworkSrc ? pictureInOpening(slot, area, picture, aspect) : null
          return (
            <span
              key={index}
              className={classes(
                styles.opening,
                geometry.isMatteVisible && (slot.raised ? styles.raised : styles.cut),
              )}
              style={
                {
                  ...placed({ ...slot, ...openingSizeInPercent(slot, aspect) }),
                  '--opening-stroke': geometry.openingStroke,
                } as CSSProperties
              }
            >
              {place && (
                <Picture
                  src={artworkSrc}
                  alt={index === 0 ? alt : ''}
                  eager
                  className={styles.picture}
                  style={placed(place)}
                />
              )}
            </span>
          )
        })}
      </span>
    </span>
  )
}

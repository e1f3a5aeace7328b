import { useEffect, useState, type CSSProperties, type SyntheticEvent } from 'react'
import { ImageOff } from 'lucide-react'
import { joinClassNames } from './joinClassNames'
import { loadableAddress, pictureSrcSet } from './loadableAddress'
import styles from './Picture.module.css'

interface PictureProps {
  /** The picture's address; "local-file://" is allowed. Without an address the place stays empty. */
  src: string | null | undefined
  alt: string
  /** The address of a small copy, shown until `src` has loaded. */
  preview?: string | null
  /** Width divided by height. If missing, the picture fills its parent element. */
  aspect?: number
  /** "contain" shows the whole picture, "cover" crops it to fill the place. */
  fit?: 'cover' | 'contain'
  /**
   * Loads the picture immediately. Use this for a screen's few main pictures; others load when the user scrolls near
   * them.
   */
  eager?: boolean
  className?: string
  style?: CSSProperties
}

/**
 * How long to wait before a picture that couldn't be loaded is requested again. Meanwhile, its drive or the network may
 * have become available.
 */
const retryAfterMs = 10_000

/**
 * Shows a picture, which fades in. The picture's place has its final size from the start, so nothing moves when the
 * picture has loaded.
 */
export function Picture({ src, alt, preview, aspect, fit = 'cover', eager, className, style }: PictureProps) {
  const [failed, setFailed] = useState<{ src: string; isWaiting: boolean } | null>(null)
  const hasFailed = Boolean(src) && failed?.src === src
  const isWaiting = hasFailed && failed!.isWaiting
  useEffect(() => {
    if (!isWaiting) return
    const timer = setTimeout(() => setFailed((now) => now && { ...now, isWaiting: false }), retryAfterMs)
    return () => clearTimeout(timer)
  }, [isWaiting])
  // The smaller copies from which the browser chooses one that fits the picture's place. Browsers can only measure this
  // place (`sizes="auto"`) for pictures that load lazily.
  const copies = src && !eager ? pictureSrcSet(src) : undefined
  const hasPreview = Boolean(preview) && preview !== src
  const shared = { draggable: false, decoding: 'async', loading: eager ? 'eager' : 'lazy' } as const
  return (
    <span
      className={joinClassNames(styles.picture, styles[fit], className)}
      style={{ aspectRatio: aspect, ...style }}
    >
      {/* The icon for a failed picture comes before the images, so that an image that has loaded covers it. */}
      {hasFailed && (
        <ImageOff className={styles.missing} {...(isWaiting && { role: 'img', 'aria-label': alt })} />
      )}
      {hasPreview && (
        <img
          {...shared}
          key={preview}
          ref={showIfReady}
          src={loadableAddress(preview!)}
          alt=""
          onLoad={fadeIn}
        />
      )}
      {src && !isWaiting && (
        <img
          {...shared}
          key={src}
          ref={hasPreview ? fixSizes : showIfReadyAndFixSizes}
          sizes={copies && 'auto'}
          srcSet={copies}
          src={loadableAddress(src)}
          alt={alt}
          onLoad={fadeIn}
          onError={() => setFailed({ src, isWaiting: true })}
        />
      )}
    </span>
  )
}

type Loaded = SyntheticEvent<HTMLImageElement>

/**
 * Shows the picture once it is decoded. Until then, its image element would only show its light background, and hide
 * the preview.
 */
async function fadeIn({ currentTarget }: Loaded) {
  await currentTarget.decode().catch(() => {})
  markAsLoaded(currentTarget, 'loaded')
}

function showIfReady(image: HTMLImageElement | null) {
  if (image?.complete && image.naturalWidth) markAsLoaded(image, 'ready')
}

/**
 * Gives the image a fixed size when React removes it. Chromium never frees the memory of a removed image that still has
 * `sizes="auto"`.
 */
const fixSizes = (image: HTMLImageElement) => () => {
  if (image.srcset) image.sizes = `${image.width}px`
}

function showIfReadyAndFixSizes(image: HTMLImageElement) {
  showIfReady(image)
  return fixSizes(image)
}

// Marks an image as loaded. Uses an attribute and not React state, so that a grid with a thousand pictures doesn't
// render again for each picture.
function markAsLoaded(image: HTMLImageElement, state: 'loaded' | 'ready') {
  // With "contain", the image element gets the picture's shape, so that its background doesn't show beside the picture.
  image.style.setProperty('--shape', `${image.naturalWidth / image.naturalHeight}`)
  image.dataset.state ??= state
}

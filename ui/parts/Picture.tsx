import { useEffect, useState, type CSSProperties, type SyntheticEvent } from 'react'
import { ImageOff } from 'lucide-react'
import { classes } from './classes'
import { pictureAddress, pictureSizes } from './pictureAddress'
import styles from './Picture.module.css'

interface PictureProps {
  /** Any picture's address, "local-file://" included. Without one the place stays empty. */
  src: string | null | undefined
  alt: string
  /** A small copy that is shown at once, until `src` has arrived. */
  preview?: string | null
  /** Width by height. Without it the picture fills the place that it is given. */
  aspect?: number
  /** "contain" shows the whole picture. */
  fit?: 'cover' | 'contain'
  /** For the few pictures that a screen is about; the others load when they come near. */
  eager?: boolean
  className?: string
  style?: CSSProperties
}

/** A drive or a network that was away may be back by then. */
const restMs = 10_000

/** Takes its final place before anything has loaded, then lets the picture appear. */
export function Picture({ src, alt, preview, aspect, fit = 'cover', eager, className, style }: PictureProps) {
  const [failed, setFailed] = useState<{ src: string; isResting: boolean } | null>(null)
  const hasFailed = Boolean(src) && failed?.src === src
  const isResting = hasFailed && failed!.isResting
  useEffect(() => {
    if (!isResting) return
    const timer = setTimeout(() => setFailed((now) => now && { ...now, isResting: false }), restMs)
    return () => clearTimeout(timer)
  }, [isResting])
  // Only of a picture that loads when it comes near does the browser know how large its place is.
  const copies = src && !eager ? pictureSizes(src) : undefined
  const hasPreview = Boolean(preview) && preview !== src
  const shared = { draggable: false, decoding: 'async', loading: eager ? 'eager' : 'lazy' } as const
  return (
    <span
      className={classes(styles.picture, styles[fit], className)}
      style={{ aspectRatio: aspect, ...style }}
    >
      {/* Below what may have come, or may still come. */}
      {hasFailed && (
        <ImageOff className={styles.missing} {...(isResting && { role: 'img', 'aria-label': alt })} />
      )}
      {hasPreview && (
        <img
          {...shared}
          key={preview}
          ref={showIfReady}
          src={pictureAddress(preview!)}
          alt=""
          onLoad={fadeIn}
        />
      )}
      {src && !isResting && (
        <img
          {...shared}
          key={src}
          ref={hasPreview ? fixSizes : showIfReadyAndFixSizes}
          sizes={copies && 'auto'}
          srcSet={copies}
          src={pictureAddress(src)}
          alt={alt}
          onLoad={hasPreview ? replacePreview : fadeIn}
          onError={() => setFailed({ src, isResting: true })}
        />
      )}
    </span>
  )
}

type Loaded = SyntheticEvent<HTMLImageElement>

const fadeIn = ({ currentTarget }: Loaded) => show(currentTarget, 'loaded')

/** What has loaded may still have to be decoded: the paper behind it would hide its preview meanwhile. */
async function replacePreview({ currentTarget }: Loaded) {
  await currentTarget.decode().catch(() => {})
  show(currentTarget, 'loaded')
}

function showIfReady(image: HTMLImageElement | null) {
  if (image?.complete && image.naturalWidth) show(image, 'ready')
}

/** Called when React removes the image. Chromium never frees one whose `sizes` are still "auto" then. */
const fixSizes = (image: HTMLImageElement) => () => {
  if (image.srcset) image.sizes = `${image.width}px`
}

function showIfReadyAndFixSizes(image: HTMLImageElement) {
  showIfReady(image)
  return fixSizes(image)
}

// Marks on the element instead of state: a grid of a thousand pictures loads without rendering again.
function show(image: HTMLImageElement, state: 'loaded' | 'ready') {
  // A whole picture is as large as its place allows, so that paper lies behind it and not beside it.
  image.style.setProperty('--shape', `${image.naturalWidth / image.naturalHeight}`)
  image.dataset.state ??= state
}

import type { Artwork } from '../../../shared/artwork'
import type { ArtworkRecipe } from '../../../shared/bridge/pictures'
import { Picture } from '../../parts/Picture'
import { usePictureEditing } from '../../send/framing/editor/usePictureEditing'
import { cropPctToRect } from '../../send/framing/cropShapes'
import { TvPreview } from '../../send/framing/TvPreview'
import { thumbnailSrcAvoidingProxy } from '../../window/imageUrls'
import styles from './PreviewModal.module.css'

interface FramedPictureProps {
  image: Artwork
  /** The crop and mat that the picture got on another computer. */
  recipe: ArtworkRecipe
  alt: string
}

/** Draws a catalogue picture in its crop and mat. Shows the thumbnail until the large picture has loaded. */
export function FramedPicture({ image, recipe, alt }: FramedPictureProps) {
  const orientationMode = recipe.orientationMode || 'landscape'
  const { choices, preview, artAspect, cropPct } = usePictureEditing({ image, orientationMode })
  const { src, size } = preview
  if (!src || !size || !cropPct) {
    const thumbnail = thumbnailSrcAvoidingProxy(image)
    return <Picture src={thumbnail} alt={alt} fit="contain" eager className={styles.picture} />
  }
  return (
    <div role="img" aria-label={alt} className={styles.framed}>
      <TvPreview
        orientationMode={orientationMode}
        matSettings={choices.matSettings}
        fills={choices.shape === 'fill'}
        artAspect={artAspect}
        imageSrc={src}
        imageSize={size}
        crop={cropPctToRect(cropPct, size)}
        background={choices.background}
        inset={0}
      />
    </div>
  )
}

import { useState } from 'react'
import type { Artwork } from '../../../shared/artwork'
import type { TvKey } from '../../../shared/tvKeys'
import type { ImageAdjustment } from '../../send/framing/adjustment'
import { fitToAdjustment } from '../../send/importing/importFraming'
import { CropAdjustModal } from '../../send/framing/editor/CropAdjustModal'
import type { TvLiveStates } from '../../tv/connection/useTvLiveStates'
import { isOnlyThumbnailFramed, largePictureSrc, thumbnailSrc } from '../../window/imageUrls'
import { SceneArtPicker } from './SceneArtPicker'
import { isCollageWithoutFile, loadPictureToFrame, type ComposerTv, type SceneSlot } from './sceneForm'

/** Art that the user is framing for a TV. */
interface ArtToFrame {
  tvKey: TvKey
  image: Artwork
  /** How the art was framed before. Null if it is new in the scene. */
  adjustment: ImageAdjustment | null
}

/** The dialogs in which the user chooses art for a TV of the scene, and frames it. */
export function useSceneArtDialogs(
  tvs: readonly ComposerTv[],
  live: TvLiveStates,
  setSlots: (chosen: readonly (readonly [TvKey, SceneSlot])[]) => void,
) {
  const [choosingFor, setChoosingFor] = useState<TvKey | null>(null)
  const [framing, setFraming] = useState<ArtToFrame | null>(null)
  const tvOf = (tvKey: TvKey | null | undefined) => tvs.find((tv) => tv.tvKey === tvKey)
  const orientationOf = (tvKey: TvKey | null | undefined) => tvOf(tvKey)?.orientation ?? 'landscape'
  const setArt = (tvKey: TvKey, image: Artwork, adjustment: ImageAdjustment) => {
    // The composer draws the crop and mat itself, so it can't use a thumbnail that already has them.
    const preview = isOnlyThumbnailFramed(image) ? largePictureSrc(image) : thumbnailSrc(image)
    setSlots([[tvKey, { kind: 'art', image, adjustment, preview }]])
  }

  return {
    chooseArt: (tvKey: TvKey) => setChoosingFor(tvKey),
    frameArt: (art: ArtToFrame) => setFraming(art),
    dialogs: (
      <>
        <SceneArtPicker
          tv={tvOf(choosingFor) ?? null}
          connected={live[choosingFor ?? '']?.state === 'authorized'}
          onChoosePiece={(slot) => {
            setSlots([[choosingFor!, slot]])
            setChoosingFor(null)
          }}
          onChooseArt={async (chosen) => {
            const image = await loadPictureToFrame(chosen, orientationOf(choosingFor))
            if (isCollageWithoutFile(image)) setArt(choosingFor!, image, fitToAdjustment('fill'))
            else setFraming({ tvKey: choosingFor!, image, adjustment: null })
            setChoosingFor(null)
          }}
          onClose={() => setChoosingFor(null)}
        />
        <CropAdjustModal
          isOpen={framing !== null}
          image={framing?.image ?? null}
          initialAdjustment={framing?.adjustment}
          forcedOrientation={orientationOf(framing?.tvKey)}
          onApply={(adjustment) => {
            if (framing) setArt(framing.tvKey, framing.image, adjustment)
            setFraming(null)
          }}
          onClose={() => setFraming(null)}
        />
      </>
    ),
  }
}

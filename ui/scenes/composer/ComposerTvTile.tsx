import { Crop, Images, Plus, X } from 'lucide-react'
import type { Artwork } from '../../../shared/artwork'
import { IconButton } from '../../parts/IconButton'
import { Picture } from '../../parts/Picture'
import type { ImageAdjustment } from '../../send/framing/adjustment'
import type { TvLiveState } from '../../tv/connection/useTvLiveStates'
import { NoPreview } from '../drawing/LargeSceneDrawing'
import { sceneThumbUrl } from '../sceneItems'
import { isCollageWithoutFile, slotOfShownPiece, type ComposerTv, type SceneSlot } from './sceneForm'
import { SceneSlotPreview } from './SceneSlotPreview'
import styles from './SceneComposer.module.css'

interface ComposerTvTileProps {
  tv: ComposerTv
  slot: SceneSlot | undefined
  live: TvLiveState | undefined
  onPress(): void
  onAdjust(image: Artwork, adjustment: ImageAdjustment): void
  onLeaveOut(): void
}

/** The screen of a TV in the scene editor: the art chosen for the scene or, in faint colours, what the TV shows now. */
export function ComposerTvTile({ tv, slot, live, onPress, onAdjust, onLeaveOut }: ComposerTvTileProps) {
  const { name, removed, orientation } = tv
  const shows = slotOfShownPiece(live) !== null
  const label = slot
    ? `Change the art for ${name}`
    : shows && !removed
      ? `Add ${name} with what it shows now`
      : `Choose art for ${name}`
  const hint = slot ? 'Change art' : shows ? 'Add to scene' : 'Choose art'
  const picture = slot?.kind === 'saved' ? sceneThumbUrl(slot.item) : slot?.kind === 'tv' ? slot.thumb : null
  return (
    <div className={styles.tile} data-empty={slot ? undefined : ''}>
      <button type="button" aria-label={label} disabled={removed} className={styles.screen} onClick={onPress}>
        {slot?.kind === 'art' ? (
          <SceneSlotPreview slot={slot} orientation={orientation} />
        ) : slot && !picture ? (
          <NoPreview />
        ) : (
          <Picture src={slot ? picture : live?.thumbnail} alt="" />
        )}
        {!removed && (
          <span className={styles.hint}>
            {slot ? <Images /> : <Plus />}
            <span>{hint}</span>
          </span>
        )}
      </button>
      {slot && (
        <span className={styles.actions}>
          {slot.kind === 'art' && !isCollageWithoutFile(slot.image) && (
            <IconButton
              small
              label="Adjust Art"
              aria-label={`Adjust the art for ${name}`}
              icon={<Crop />}
              onClick={() => onAdjust(slot.image, slot.adjustment)}
            />
          )}
          <IconButton
            small
            label="Leave this TV out of the scene"
            aria-label={`Leave ${name} out`}
            icon={<X />}
            onClick={onLeaveOut}
          />
        </span>
      )}
    </div>
  )
}

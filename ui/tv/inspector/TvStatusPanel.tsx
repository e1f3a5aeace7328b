/*
 * Combines two sources: `art` says which piece is current and how many there are, and `status`
 * holds the last answers about the TV's settings. The text of each row is computed first, and the
 * list then shows a dash in its place during the first load. The block with the current piece
 * depends on `currentId` alone, so it can appear before the list of pieces is there.
 */
import { Picture } from '../../parts/Picture'
import { nameTooltipAttributes } from '../../parts/TooltipLayer'
import { PicturePlaceholder } from '../art/grid/TvArtTile'
import { getTvArtTitleOrNull } from '../art/pieces/tvArtTexts'
import { useTvArtThumbnail } from '../art/pieces/useTvArtThumbnail'
import type { OpenTvArt } from '../art/useTvScreenState'
import { tvScreenAspect } from '../mattes/matteGeometry'
import { artModeText, colorToneTextAndSwatch, slideshowText } from './statusTexts'
import type { TvStatus } from './useTvStatusFeed'
import styles from './TvArtInspector.module.css'

interface TvStatusPanelProps {
  art: OpenTvArt
  status: TvStatus
  portrait: boolean
}

/** Shows the current piece, and the TV's Art Mode, slideshow and colour tone. */
export function TvStatusPanel({ art, status, portrait }: TvStatusPanelProps) {
  const { tvArt, state, currentId } = art
  const thumbnail = useTvArtThumbnail(tvArt.thumbnails, currentId ?? undefined)
  // `state.currentArt` steps in if the current piece isn't in the list, for example while the list
  // is still empty.
  const current = state.artList.find(({ content_id }) => content_id === currentId) ?? state.currentArt
  const title = current && getTvArtTitleOrNull(current)
  // A reload with pieces already in the list doesn't count, so the values stay visible meanwhile.
  const isLoading = state.isLoading && state.artList.length === 0
  // A colour temperature of '2' becomes the text '+2'. Without a value, the text is a dash and the
  // swatch is null.
  const tone = colorToneTextAndSwatch(status)
  // An unreadable, empty list gives a dash, because 0 would claim that the TV has no art. The
  // label 'Color tone' is compared again below to place the swatch, so both have to change
  // together.
  const rows = [
    ['Art mode', artModeText(status, currentId !== null)],
    ['Slideshow', slideshowText(status.slideshowStatus)],
    ['Color tone', tone.text],
    ['Total artworks', state.isUnreadable && state.artList.length === 0 ? '—' : state.artList.length],
  ] as const
  return (
    <section>
      <h2>TV Status</h2>
      {currentId && (
        <div className={styles.current}>
          {thumbnail ? (
            <Picture src={thumbnail} alt="" aspect={tvScreenAspect(portrait)} eager />
          ) : (
            <PicturePlaceholder portrait={portrait} />
          )}
          <div>
            <span className={styles.label}>Current</span>
            {title && (
              <span className={styles.currentTitle} {...nameTooltipAttributes(title)}>
                {title}
              </span>
            )}
            <span className={title ? styles.label : undefined}>{currentId}</span>
          </div>
        </div>
      )}
      <dl className={styles.rows}>
        {rows.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>
              {label === 'Color tone' && tone.swatch && !isLoading && (
                <span className={styles.swatch} style={{ background: tone.swatch }} />
              )}
              {isLoading ? '—' : value}
            </dd>
          </div>
        ))}
      </dl>
    </section>
  )
}

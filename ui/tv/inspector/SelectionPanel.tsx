/*
 * Keeps the user's matte and filter choices in local state, so that previews and controls follow a
 * click at once while the change is still being applied. The choices are derived from
 * `inspectorState`, and derived again whenever that object is replaced. The callbacks of the matte
 * and filter sections first store the new choice and then start the matching action. Details
 * appear only for a single piece, and the buttons also differ between one piece and several.
 */
import { useState } from 'react'
import { Monitor, Trash2 } from 'lucide-react'
import { Button } from '../../parts/Button'
import { IconButton } from '../../parts/IconButton'
import { Spinner } from '../../parts/Spinner'
import { getTvArtMetadataRows, getTvArtTitleOrNull } from '../art/pieces/tvArtTexts'
import { DEFAULT_MATTE_COLOR_ID, findMatteColor } from '../mattes/mattes'
import { PicturePlaceholder } from '../art/grid/TvArtTile'
import { useTvArtThumbnail } from '../art/pieces/useTvArtThumbnail'
import type { OpenTvArt } from '../art/useTvScreenState'
import { MattePreview } from '../mattes/MattePreview'
import { PictureBadge } from '../PictureBadge'
import styles from './TvArtInspector.module.css'
import { MatteSection } from './MatteSection'
import { PhotoFilterSection } from './PhotoFilterSection'

interface SelectionPanelProps {
  art: OpenTvArt
  portrait: boolean
}

/**
 * A null field means that nothing is shown as chosen, for example because the selected pieces
 * differ.
 */
interface Choices {
  matteType: string | null
  matteColor: string | null
  filterId: string | null
}

/** The initial choices: the matte and photo filter that all selected pieces have in common, if any. */
function initialChoicesOf({ matte, filter }: OpenTvArt['inspectorState']): Choices {
  return {
    matteType: matte.parsed?.typeId ?? null,
    matteColor: matte.parsed?.colorId ?? null,
    filterId: filter.state === 'uniform' ? filter.filterId : null,
  }
}

/**
 * Shows the first selected piece. Below it, the user can change the matte and photo filter of all selected pieces,
 * delete them, or show a single one on the TV.
 */
export function SelectionPanel({ art, portrait }: SelectionPanelProps) {
  const { tvArt, actions, running, inspectorState } = art
  const [choices, setChoices] = useState(() => initialChoicesOf(inspectorState))
  // The `inspectorState` from which `choices` was last derived. It is compared by identity, so a
  // new object with equal content also discards the choices.
  const [described, setDescribed] = useState(inspectorState)
  // Setting state during rendering makes React render again before it shows anything, so the
  // choices of the previous selection don't appear beside the new pieces. `described` has to be
  // updated too, or the condition would stay true and the rendering would repeat.
  if (described !== inspectorState) {
    setDescribed(inspectorState)
    setChoices(initialChoicesOf(inspectorState))
  }

  const first = inspectorState.firstItem
  const thumbnail = useTvArtThumbnail(tvArt.thumbnails, first?.content_id)
  // If no colour is found for the choice, the default is used, so that the matte types can still
  // be previewed in colour.
  const color = findMatteColor(choices.matteColor) ?? findMatteColor(DEFAULT_MATTE_COLOR_ID)
  const previewOf = (matteType: string) =>
    thumbnail ? (
      <MattePreview
        portrait={portrait}
        matteType={matteType}
        matteColor={matteType === 'none' ? null : color}
        artworkSrc={thumbnail}
        showBezel={false}
      />
    ) : (
      <PicturePlaceholder portrait={portrait} />
    )

  // A mixed selection has no common type, so the large preview then shows the first piece without
  // a matte.
  return (
    <>
      <section className={styles.preview}>
        {previewOf(choices.matteType ?? 'none')}
        {inspectorState.totalCount > 1 && <PictureBadge>{inspectorState.totalCount} Selected</PictureBadge>}
      </section>
      {first && inspectorState.singleSelected && <Details item={first} />}
      <Actions art={art} />
      <MatteSection
        matte={inspectorState.matte}
        matteType={choices.matteType}
        matteColor={choices.matteColor}
        isApplying={running.isApplyingMatte}
        previewOf={previewOf}
        onChoose={(matteType, matteColor) => {
          // Stored before the action starts, so that the preview and the spinner are already on
          // the clicked type. The filter choice is carried over unchanged.
          setChoices({ ...choices, matteType, matteColor })
          void actions.applyMatteToSelected(matteType, matteColor)
        }}
      />
      <PhotoFilterSection
        art={art}
        chosen={choices.filterId}
        onChoose={(filterId) => {
          setChoices({ ...choices, filterId })
          void actions.applyFilterToSelected(filterId)
        }}
      />
    </>
  )
}

function Details({ item }: { item: NonNullable<OpenTvArt['inspectorState']['firstItem']> }) {
  const title = getTvArtTitleOrNull(item)
  // The first metadata row is left out. The labels serve as React keys, so they have to differ
  // from each other.
  const [, ...rows] = getTvArtMetadataRows(item)
  return (
    <section>
      {title && <h3 className={styles.title}>{title}</h3>}
      <dl className={styles.rows}>
        {rows.map(({ label, value }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}

function Actions({ art: { actions, running, selected, inspectorState } }: { art: OpenTvArt }) {
  const { deletableCount: deletable, totalCount, singleSelected } = inspectorState
  const canDelete = deletable > 0 && !running.isDeleting
  // The whole selection is handed over, including pieces that aren't counted as deletable.
  const remove = () => void actions.deleteMyPhotosIfConfirmed(selected)
  const [single] = selected
  if (singleSelected && single) {
    // `running.showing` isn't compared with this piece, so the button is busy while any piece is
    // being shown.
    return (
      <section className={styles.actions}>
        <Button
          variant="primary"
          icon={<Monitor />}
          busy={running.showing !== null}
          onClick={() => actions.show(single)}
        >
          {running.showing !== null ? 'Showing…' : 'Show on TV'}
        </Button>
        <IconButton
          label={
            running.isDeleting ? 'Deleting…' : deletable > 0 ? 'Delete from TV' : "Store art can't be deleted"
          }
          aria-label="Delete from TV"
          icon={running.isDeleting ? <Spinner /> : <Trash2 />}
          disabled={!canDelete}
          onClick={remove}
        />
      </section>
    )
  }
  // With 3 deletable pieces out of 5, the button reads 'Delete 3 items' and the note appears,
  // since 3 < 5. With none, it reads 'Delete 0 items' and is disabled.
  return (
    <section className={styles.actions}>
      <Button icon={<Trash2 />} busy={running.isDeleting} disabled={!canDelete} onClick={remove}>
        {running.isDeleting ? 'Deleting…' : `Delete ${deletable} item${deletable === 1 ? '' : 's'}`}
      </Button>
      {deletable < totalCount && (
        <p className={styles.note}>Non-uploaded store art will be left unchanged.</p>
      )}
    </section>
  )
}

import { useState } from 'react'
import { Monitor, Trash2 } from 'lucide-react'
import { Button } from '../../parts/Button'
import { IconButton } from '../../parts/IconButton'
import { Select } from '../../parts/Select'
import { Spinner } from '../../parts/Spinner'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { getTvArtMetadataRows } from '../art/pieces/tvArtTexts'
import {
  DEFAULT_MATTE_COLOR_ID,
  findMatteColor,
  FALLBACK_MATTE_COLORS,
  FALLBACK_MATTE_TYPES,
  formatMatteLabel,
} from '../mattes/mattes'
import { photoFilterOptions } from '../art/pieces/photoFilters'
import { PicturePlaceholder } from '../art/grid/TvArtTile'
import { useTvArtThumbnail } from '../art/pieces/useTvArtThumbnail'
import type { OpenTvArt } from '../art/useTvScreenState'
import { MattePreview } from '../mattes/MattePreview'
import { PictureBadge } from '../PictureBadge'
import { MatteColorButton } from './MatteColorButton'
import styles from './TvArtInspector.module.css'

interface SelectionPanelProps {
  art: OpenTvArt
  portrait: boolean
}

interface Choices {
  matteType: string | null
  matteColor: string | null
  filterId: string | null
}

/** The initial choices: the matte and photo filter that all selected pieces have in common, if any. */
function choicesOf({ matte, filter }: OpenTvArt['inspectorState']): Choices {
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
  const [choices, setChoices] = useState(() => choicesOf(inspectorState))
  const [described, setDescribed] = useState(inspectorState)
  if (described !== inspectorState) {
    setDescribed(inspectorState)
    setChoices(choicesOf(inspectorState))
  }

  const first = inspectorState.firstItem
  const thumbnail = useTvArtThumbnail(tvArt.thumbnails, first?.content_id)
  const type = choices.matteType ?? 'none'
  const color = findMatteColor(choices.matteColor) ?? findMatteColor(DEFAULT_MATTE_COLOR_ID)
  const isMatteDisabled = inspectorState.matte.eligibleCount === 0 || running.isApplyingMatte

  const applyMatte = (matteType: string, matteColor: string | null) => {
    setChoices({ ...choices, matteType, matteColor })
    void actions.applyMatteToSelected(matteType, matteColor)
  }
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

  return (
    <>
      <section className={styles.preview}>
        {previewOf(type)}
        {inspectorState.totalCount > 1 && <PictureBadge>{inspectorState.totalCount} Selected</PictureBadge>}
      </section>
      {first && inspectorState.singleSelected && <Details item={first} />}
      <Actions art={art} />
      <section>
        <h2>Mat</h2>
        {inspectorState.matte.eligibleCount === 0 && (
          <p className={styles.note}>None of the selected artworks support mattes.</p>
        )}
        {inspectorState.matte.eligibleCount > 0 && (
          <>
            <LeftUnchanged count={inspectorState.matte.ineligibleCount} />
            <div className={styles.label}>Type</div>
            <div className={styles.mats}>
              {FALLBACK_MATTE_TYPES.map(({ matte_type: id }) => {
                const label = id === 'none' ? 'None' : formatMatteLabel(id)
                const isChosen = id === choices.matteType
                return (
                  <button
                    key={id}
                    type="button"
                    aria-label={label}
                    aria-pressed={isChosen}
                    disabled={isMatteDisabled}
                    onClick={() =>
                      applyMatte(id, id === 'none' ? null : (choices.matteColor ?? DEFAULT_MATTE_COLOR_ID))
                    }
                    {...tooltipAttributes(label)}
                  >
                    {previewOf(id)}
                    {isChosen && running.isApplyingMatte && (
                      <span className={styles.working}>
                        <Spinner size={20} />
                      </span>
                    )}
                  </button>
                )
              })}
            </div>
            {type !== 'none' && (
              <>
                <div className={styles.label}>Color</div>
                <div className={styles.chips}>
                  {FALLBACK_MATTE_COLORS.map((one) => (
                    <MatteColorButton
                      key={one.color}
                      color={one}
                      isActive={one.color === choices.matteColor}
                      isDisabled={isMatteDisabled}
                      onChoose={() => applyMatte(type, one.color)}
                    />
                  ))}
                </div>
              </>
            )}
          </>
        )}
      </section>
      <PhotoFilter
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

function LeftUnchanged({ count }: { count: number }) {
  if (count === 0) return null
  return (
    <p className={styles.note}>
      {count} selected item{count === 1 ? '' : 's'} will be left unchanged.
    </p>
  )
}

const namelessTitles = ['Uploaded photo', 'Artwork']

function Details({ item }: { item: NonNullable<OpenTvArt['inspectorState']['firstItem']> }) {
  const [title, ...rows] = getTvArtMetadataRows(item)
  const hasName = title && !namelessTitles.includes(title.value) && title.value !== item.content_id
  return (
    <section>
      {hasName && <h3 className={styles.title}>{title.value}</h3>}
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
  const remove = () => void actions.deleteIfConfirmed(selected)
  const [single] = selected
  if (singleSelected && single) {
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

interface PhotoFilterProps {
  art: OpenTvArt
  chosen: string | null
  onChoose(filterId: string): void
}

function PhotoFilter({ art: { running, settings, inspectorState }, chosen, onChoose }: PhotoFilterProps) {
  const { filter } = inspectorState
  if (filter.state === 'unavailable') {
    return (
      <section>
        <h2>Filter</h2>
        <div className={styles.label}>Choose Filter</div>
        <Select
          label="Choose Filter"
          value=""
          options={[{ value: '', label: 'Current filter unavailable' }]}
          onChange={() => {}}
          disabled
        />
        <p className={styles.note}>
          {filter.errors[0]?.message || 'The current filter could not be read from this TV.'}
        </p>
      </section>
    )
  }
  const first = { value: '', label: filter.state === 'mixed' ? 'Mixed' : 'Select a filter', disabled: true }
  return (
    <section>
      <h2>Filter</h2>
      <div className={styles.label}>Choose Filter</div>
      <Select
        label="Choose Filter"
        value={chosen ?? ''}
        options={[first, ...photoFilterOptions(settings.photoFilters)]}
        onChange={(filterId) => filterId && onChoose(filterId)}
        disabled={settings.photoFiltersStatus !== 'success' || running.isApplyingFilter}
      />
      {running.isApplyingFilter && <p className={styles.note}>Applying filter…</p>}
    </section>
  )
}

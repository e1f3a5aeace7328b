import { useId, useState, type ReactNode } from 'react'
import { ChevronDown } from 'lucide-react'
import { joinClassNames } from '../../parts/joinClassNames'
import { IconButton } from '../../parts/IconButton'
import { Button } from '../../parts/Button'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { changeTvArtFilterAndDependents, isFiltered, type TvArtFilters } from '../art/pieces/tvArtFilters'
import { FALLBACK_MATTE_COLORS } from '../mattes/mattes'
import { photoFilterOptions } from '../art/pieces/photoFilters'
import type { OpenTvArt } from '../art/useTvScreenState'
import { MatteColorButton } from './MatteColorButton'
import styles from './TvArtInspector.module.css'

/** Lets the user choose between "My Photos" and "Store Art", and filter the art by matte and photo filter. */
export function FilterPanel({ art }: { art: OpenTvArt }) {
  const { tvArt, state, settings, scoped, filterOptions, counts } = art
  const { filters, scope } = state
  const hasNoList = (state.isLoading || state.isUnreadable) && state.artList.length === 0
  const [isExpanded, setExpanded] = useState(true)
  const bodyId = useId()

  const chip = <Field extends keyof TvArtFilters>(
    field: Field,
    value: TvArtFilters[Field],
    label: string,
    count?: number,
  ) => (
    <Chip
      key={value}
      label={label}
      count={hasNoList ? undefined : count}
      isActive={filters[field] === value}
      isDisabled={field === 'filterId' && settings.inScopeStatus !== 'success'}
      onChoose={() => tvArt.setFilters(changeTvArtFilterAndDependents(filters, field, value))}
    />
  )
  const countOf = (id: string) => filterOptions.filterTypes.find((option) => option.id === id)?.count ?? 0
  const photoFilters = photoFilterOptions(settings.photoFilters)

  return (
    <section>
      <header className={styles.collapsible}>
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-controls={bodyId}
          onClick={() => setExpanded(!isExpanded)}
        >
          <h2>Filter Art</h2>
        </button>
        {isFiltered(filters) && (
          <Button
            variant="quiet"
            small
            onClick={() => tvArt.resetFiltersScopeAndSelection()}
            {...tooltipAttributes('Reset filters')}
          >
            Reset
          </Button>
        )}
        <IconButton
          small
          label={isExpanded ? 'Collapse filters' : 'Expand filters'}
          icon={<ChevronDown />}
          className={joinClassNames(styles.chevron, !isExpanded && styles.collapsed)}
          onClick={() => setExpanded(!isExpanded)}
        />
      </header>
      <div id={bodyId} hidden={!isExpanded} className={styles.filters}>
        <ChipGroup label="Library">
          <Chip
            label="My Photos"
            count={hasNoList ? undefined : counts.myPhotos}
            isActive={scope === 'my_photos'}
            onChoose={() => tvArt.setScopeAndDeselectAll('my_photos')}
          />
          <Chip
            label="Store Art"
            count={hasNoList ? undefined : counts.storeArt}
            isActive={scope === 'store'}
            onChoose={() => tvArt.setScopeAndDeselectAll('store')}
          />
        </ChipGroup>
        <ChipGroup label="Mat">
          {chip('matteState', 'all', 'Any', scoped.length)}
          {chip('matteState', 'with_mat', 'With Mat', filterOptions.withMatCount)}
          {chip('matteState', 'no_mat', 'No Mat', filterOptions.noMatCount)}
        </ChipGroup>
        {filterOptions.matteTypes.length > 0 && (
          <ChipGroup label="Mat Type">
            {chip('matteType', 'all', 'All')}
            {filterOptions.matteTypes.map(({ id, label, count }) => chip('matteType', id, label, count))}
          </ChipGroup>
        )}
        <ChipGroup label="Mat Color">
          <Chip
            label="Any"
            name="Any mat color"
            isActive={filters.matteColor === 'all'}
            onChoose={() => tvArt.setFilters(changeTvArtFilterAndDependents(filters, 'matteColor', 'all'))}
          />
          {FALLBACK_MATTE_COLORS.map((color) => (
            <MatteColorButton
              key={color.color}
              color={color}
              isActive={filters.matteColor === color.color}
              isDimmed={!hasNoList && !filterOptions.matteColors.some(({ id }) => id === color.color)}
              onChoose={() =>
                tvArt.setFilters(changeTvArtFilterAndDependents(filters, 'matteColor', color.color))
              }
            />
          ))}
        </ChipGroup>
        {photoFilters.length > 0 && (
          <ChipGroup label="Filter">
            {chip('filterId', 'all', 'Any')}
            {photoFilters.map(({ value, label }) => chip('filterId', value, label, countOf(value)))}
            {settings.inScopeStatus === 'loading' && (
              <p className={styles.note}>Loading exact filter state…</p>
            )}
            {settings.inScopeStatus === 'error' && (
              <p className={styles.note}>Filter type is unavailable until the TV filter state loads.</p>
            )}
          </ChipGroup>
        )}
      </div>
    </section>
  )
}

function ChipGroup({ label, children }: { label: string; children: ReactNode }) {
  const id = useId()
  return (
    <div role="group" aria-labelledby={id} className={styles.group}>
      <div id={id} className={styles.label}>
        {label}
      </div>
      <div className={styles.chips}>{children}</div>
    </div>
  )
}

interface ChipProps {
  label: string
  /** The name for screen readers, if the label is unclear on its own. */
  name?: string
  count?: number
  isActive: boolean
  isDisabled?: boolean
  onChoose(): void
}

function Chip({ label, name, count, isActive, isDisabled, onChoose }: ChipProps) {
  return (
    <button
      type="button"
      aria-label={name}
      aria-pressed={isActive}
      disabled={isDisabled}
      className={joinClassNames(styles.chip, !isActive && count === 0 && styles.dimmed)}
      onClick={onChoose}
    >
      {label}
      {count !== undefined && <span> {count}</span>}
    </button>
  )
}

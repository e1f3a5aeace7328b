/*
 * Offers the photo filters in a dropdown and reports the chosen id, which the parent keeps and
 * applies. `filter.state` decides the view: 'unavailable' gives a disabled dropdown with the
 * reason, and the other states give the working one.
 */
import { Select } from '../../parts/Select'
import { photoFilterOptions } from '../art/pieces/photoFilters'
import type { OpenTvArt } from '../art/useTvScreenState'
import styles from './TvArtInspector.module.css'

interface PhotoFilterSectionProps {
  art: OpenTvArt
  chosen: string | null
  onChoose(filterId: string): void
}

export function PhotoFilterSection({
  art: { running, settings, inspectorState },
  chosen,
  onChoose,
}: PhotoFilterSectionProps) {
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
  // The empty value stands for no common filter: a `chosen` of null becomes '' and selects this
  // entry, which reads 'Mixed' if the pieces differ. It is disabled, and `onChange` also drops '',
  // so it isn't passed on as a filter id.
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

import { Segments } from '../../parts/Segments'
import { FIT_OPTIONS, type ImportFit } from './importFraming'
import type { StagedPhoto } from './useImportedPhotos'

interface FitSelectorProps {
  photos: readonly StagedPhoto[]
  fit: ImportFit
  onChoose(fit: ImportFit): void
}

export function FitSelector({ photos, fit, onChoose }: FitSelectorProps) {
  const used = photos.filter(({ isSkipped }) => !isSkipped)
  const allFit = used.length > 0 && used.every(({ review }) => review?.status === 'ready')
  const onlyMatHint =
    used.length === 1
      ? 'This photo already fills the screen; only Mat changes it'
      : 'These photos already fill the screen; only Mat changes them'
  return (
    <Segments
      label="Fit"
      value={fit}
      options={FIT_OPTIONS.map(({ id, label, hint }) => ({
        value: id,
        label,
        tooltip: allFit && id !== 'mat' ? onlyMatHint : hint,
      }))}
      onChange={onChoose}
    />
  )
}

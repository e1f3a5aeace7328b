import type { SlideshowStatus } from '../../../shared/bridge/tv'
import { isShuffled, slideshowIntervalMinutes } from '../settings/artSettingsAnswers'
import { colorToneSwatch, formatSlideshowInterval } from '../settings/settingOptions'
import { getArtModeStatusLabel } from './artModeStatusLabel'
import type { TvStatus } from './useTvStatusFeed'

/** A TV that shows a piece and reports its settings is in Art Mode, even if it doesn't report an Art Mode status. */
export function artModeText({ artmodeStatus, artmodeSettings }: TvStatus, hasCurrentArt: boolean): string {
  const label = getArtModeStatusLabel(artmodeStatus)
  return label === 'Unknown' && hasCurrentArt && artmodeSettings ? 'On' : label
}

/** Returns "Off" also while the TV hasn't answered yet. */
export function slideshowText(status: SlideshowStatus | null): string {
  if (!status) return 'Off'
  if (status.supported === false) return 'Not available on this TV'
  const minutes = slideshowIntervalMinutes(status)
  if (!minutes) return 'Off'
  return `${isShuffled(status) ? 'Shuffled' : 'Sequential'} • every ${formatSlideshowInterval(minutes)}`
}

export function colorToneTextAndSwatch({ artmodeSettings: settings }: TvStatus): {
  text: string
  swatch: string | null
} {
  const value = settings?.color_temperature ?? settings?.colorTemperature
  if (value == null || value === '') return { text: '—', swatch: null }
  return { text: Number(value) > 0 ? `+${Number(value)}` : String(value), swatch: colorToneSwatch(value) }
}

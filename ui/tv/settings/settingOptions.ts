/** The options for a TV's art settings: the values that the TV accepts, with their labels for the user. */

export const MOTION_SENSITIVITY_OPTIONS = [
  { label: 'Low', value: '1' },
  { label: 'Medium', value: '2' },
  { label: 'High', value: '3' },
]

/** Minutes without movement until the TV turns off. With 0, the TV stays on. */
export const MOTION_TIMER_OPTIONS = [
  { label: 'Off', value: '0' },
  { label: '5min', value: '5' },
  { label: '15min', value: '15' },
  { label: '30min', value: '30' },
  { label: '1hr', value: '60' },
  { label: '2hr', value: '120' },
  { label: '4hr', value: '240' },
]

/** Minutes per picture. */
export const SLIDESHOW_INTERVAL_OPTIONS = [
  { label: '3min', value: '3' },
  { label: '15min', value: '15' },
  { label: '1hr', value: '60' },
  { label: '12hr', value: '720' },
  { label: '1day', value: '1440' },
  { label: '7days', value: '10080' },
]

export function formatSlideshowInterval(minutes: number): string {
  const plural = (count: number, unit: string) => `${count} ${unit}${count === 1 ? '' : 's'}`
  if (minutes % 1440 === 0) return plural(minutes / 1440, 'day')
  if (minutes % 60 === 0) return plural(minutes / 60, 'hr')
  return `${minutes} min`
}

const cool = [107, 155, 204]
const neutral = [224, 224, 224]
const warm = [212, 169, 87]

/** The colour for a tone from -5 (cool) to 5 (warm). Null if the value isn't a number. */
export function colorToneSwatch(value: unknown): string | null {
  const number = Number(value)
  if (!Number.isFinite(number)) return null
  const tone = Math.min(5, Math.max(-5, number))
  const [from, to, ratio] = tone < 0 ? [cool, neutral, 1 + tone / 5] : [neutral, warm, tone / 5]
  return `rgb(${from.map((channel, i) => Math.round(channel + (to[i]! - channel) * ratio)).join(', ')})`
}

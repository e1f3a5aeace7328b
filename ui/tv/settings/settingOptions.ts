/** Values as a TV takes them, with the words that people read. */

export const MOTION_SENSITIVITY_OPTIONS = [
  { label: 'Low', value: '1' },
  { label: 'Medium', value: '2' },
  { label: 'High', value: '3' },
]

/** Minutes without movement. */
export const MOTION_TIMER_OPTIONS = [
  { label: 'Off', value: '0' },
  { label: '5min', value: '5' },
  { label: '15min', value: '15' },
  { label: '30min', value: '30' },
  { label: '1hr', value: '60' },
  { label: '2hr', value: '120' },
  { label: '4hr', value: '240' },
]

/** Minutes for each picture. */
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

/** The colour of a tone from -5 to 5; null for what isn't a number. */
export function colorToneSwatch(value: unknown): string | null {
  const number = Number(value)
  if (!Number.isFinite(number)) return null
  const tone = Math.min(5, Math.max(-5, number))
  const [from, to, ratio] = tone < 0 ? [cool, neutral, 1 + tone / 5] : [neutral, warm, tone / 5]
  return `rgb(${from.map((channel, i) => Math.round(channel + (to[i]! - channel) * ratio)).join(', ')})`
}

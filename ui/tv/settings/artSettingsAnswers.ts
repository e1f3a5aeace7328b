import type { SlideshowStatus } from '../../../shared/bridge/tv'

type Settings = Readonly<Record<string, unknown>>

/** A TV's settings by name. TVs answer with a list of settings, with that list as JSON text, or with plain fields. */
export function settingsByName(answer: unknown): Settings | null {
  if (typeof answer !== 'object' || answer === null) return null
  const settings = answer as Settings
  const data = parseIfText(settings.data)
  if (!Array.isArray(data)) return typeof data === 'object' ? { ...settings, ...data } : settings
  const named = (data as (Settings | null)[]).flatMap((entry) => {
    const name = entry?.item || entry?.setting || entry?.name
    return typeof name === 'string' ? [[name, entry?.value] as const] : []
  })
  return Object.fromEntries(named)
}

function parseIfText(data: unknown): unknown {
  if (typeof data !== 'string') return data
  try {
    return JSON.parse(data)
  } catch {
    return null
  }
}

/** Minutes per picture. Null while no slideshow is running. */
export function slideshowIntervalMinutes({ value, duration }: SlideshowStatus): number | null {
  const minutes = parseInt(value || duration || '', 10)
  return minutes > 0 ? minutes : null
}

export const isShuffled = ({ type }: SlideshowStatus) => type === 'shuffleslideshow' || type === 'shuffled'

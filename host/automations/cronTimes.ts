import { Cron } from 'croner'

/** The library also takes dates and names like "@daily", which are no cron texts here. */
const isCronText = (text: string) => [5, 6].includes(text.trim().split(/\s+/).length)

/** A hundred automations hold the same few texts, and reading one costs as much as all the rest of a record. */
const knownTexts = new Map<string, boolean>()

export function isCronExpression(text: string): boolean {
  const known = knownTexts.get(text) ?? (isCronText(text) && canBeRead(text))
  knownTexts.set(text, known)
  return known
}

function canBeRead(text: string): boolean {
  try {
    new Cron(text, { paused: true })
    return true
  } catch {
    return false
  }
}

/** The first time after a moment; null for a text that gives none, like the 31st of February. */
export const nextTime = (text: string, timezone: string, after: number): number | null =>
  new Cron(text, { timezone, paused: true }).nextRun(new Date(after))?.getTime() ?? null

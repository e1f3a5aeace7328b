import { Cron } from 'croner'

/** The library also takes dates and names like "@daily", which are no cron texts here. */
const isCronText = (text: string) => [5, 6].includes(text.trim().split(/\s+/).length)

export function isCronExpression(text: string): boolean {
  if (!isCronText(text)) return false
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

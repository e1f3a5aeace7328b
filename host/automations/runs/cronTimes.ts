import { Cron } from 'croner'

/**
 * Whether the text has as many fields as a cron expression. The parser also accepts dates and names like "@daily",
 * which automations don't use.
 */
const hasCronFields = (text: string) => [5, 6].includes(text.trim().split(/\s+/).length)

/**
 * A cache that says for each cron expression whether it is valid. Parsing an expression takes as long as reading the
 * rest of an automation's record, and most automations share a few expressions.
 */
const knownTexts = new Map<string, boolean>()

export function isCronExpression(text: string): boolean {
  const known = knownTexts.get(text) ?? (hasCronFields(text) && canBeParsed(text))
  knownTexts.set(text, known)
  return known
}

function canBeParsed(text: string): boolean {
  try {
    new Cron(text, { paused: true })
    return true
  } catch {
    return false
  }
}

/**
 * The time of the first run later than `after`. Null if there is none, for example on February 31. Throws if the
 * expression isn't valid.
 */
export const nextCronTime = (validExpression: string, timezone: string, after: number): number | null =>
  new Cron(validExpression, { timezone, paused: true }).nextRun(new Date(after))?.getTime() ?? null

/** Whether a cron expression means at most one run each day: its seconds, minutes and hours must be single numbers. */
export const runsAtMostOnceADay = (cronExpression: string): boolean =>
  cronExpression
    .trim()
    .split(/\s+/)
    .slice(0, -3)
    .every((field) => /^\d+$/.test(field))

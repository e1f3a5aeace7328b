/** Formats a time as TVs do, in local time: 2025:03:07 09:05:01. */
export function formatTvDate(date: Date): string {
  const join = (...parts: number[]) => parts.map((part) => String(part).padStart(2, '0')).join(':')
  const day = join(date.getFullYear(), date.getMonth() + 1, date.getDate())
  return `${day} ${join(date.getHours(), date.getMinutes(), date.getSeconds())}`
}

const TV_DATE = /^(\d{4})\D(\d\d)\D(\d\d)\D(\d\d)\D(\d\d)\D(\d\d)$/

/**
 * Converts a TV's date to a timestamp. Also accepts other separators, because colons aren't allowed in file names. Null
 * for other values.
 */
export function parseTvDate(text: unknown): number | null {
  if (typeof text !== 'string' || !TV_DATE.test(text)) return null
  const time = Date.parse(text.replace(TV_DATE, '$1-$2-$3T$4:$5:$6'))
  return Number.isNaN(time) ? null : time
}

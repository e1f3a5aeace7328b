import { toCount } from '../../../window/counts'

/** A tile only shows the number of downloads if there are at least this many. */
export const LEAST_SHOWN_DOWNLOADS = 20

/** Shortens numbers from 1000, for example 1250 to "1.2k". Always rounds down. */
export function formatDownloadCount(value: unknown): string {
  const count = toCount(value)
  if (count < 1000) return String(count)
  const thousands = count < 10_000 ? Math.floor(count / 100) / 10 : Math.floor(count / 1000)
  return `${thousands.toLocaleString()}k`
}

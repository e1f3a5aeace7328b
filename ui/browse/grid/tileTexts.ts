import { toCount } from '../../window/counts'

/** From here on a tile tells how often its picture was downloaded. */
export const LEAST_SHOWN_DOWNLOADS = 20

/** Short, and never more than it was. */
export function formatDownloadCount(value: unknown): string {
  const count = toCount(value)
  if (count < 1000) return String(count)
  const thousands = count < 10_000 ? Math.floor(count / 100) / 10 : Math.floor(count / 1000)
  return `${thousands.toLocaleString()}k`
}

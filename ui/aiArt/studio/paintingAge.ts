const relative = new Intl.RelativeTimeFormat(undefined, { numeric: 'auto' })

/** How long ago a painting was made, such as "5 minutes ago". Empty if the time is missing or invalid. */
export function formatPaintingAge(createdAt: string | null | undefined, now = Date.now()): string {
  if (!createdAt) return ''
  const minutes = Math.round((new Date(createdAt).getTime() - now) / 60_000)
  if (Number.isNaN(minutes)) return ''
  if (minutes === 0) return 'just now'
  if (Math.abs(minutes) < 60) return relative.format(minutes, 'minute')
  const hours = Math.round(minutes / 60)
  return Math.abs(hours) < 24
    ? relative.format(hours, 'hour')
    : relative.format(Math.round(hours / 24), 'day')
}

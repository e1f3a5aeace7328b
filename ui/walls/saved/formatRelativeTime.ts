/** A text such as "5 min ago" or "Yesterday", and the date for older times. Empty if the time is invalid. */
export function formatRelativeTime(isoTime: string | null | undefined, now = Date.now()): string {
  const time = Date.parse(isoTime ?? '')
  if (Number.isNaN(time)) return ''
  const minutes = Math.round((now - time) / 60_000)
  if (minutes < 1) return 'Just now'
  if (minutes < 60) return `${minutes} min ago`
  const hours = Math.round(minutes / 60)
  if (hours < 24) return `${hours} hr ago`
  const days = Math.round(hours / 24)
  if (days < 7) return days === 1 ? 'Yesterday' : `${days} days ago`
  return new Date(time).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })
}

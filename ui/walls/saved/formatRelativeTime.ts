/** As one says it: "5 min ago", "Yesterday", then the date. Empty for a time that can't be read. */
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

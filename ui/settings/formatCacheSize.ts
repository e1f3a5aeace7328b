const units = ['Bytes', 'KB', 'MB', 'GB']

export function formatCacheSize(bytes: number): string {
  if (bytes === 0) return '0 Bytes'
  const step = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), units.length - 1)
  return `${Number((bytes / 1024 ** step).toFixed(2))} ${units[step]}`
}

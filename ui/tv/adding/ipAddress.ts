export function isValidIpAddress(text: string): boolean {
  const parts = text.split('.')
  return parts.length === 4 && parts.every((part) => isPlainNumber(part) && Number(part) <= 255)
}

/** True for 0 and for numbers without leading zeros, signs or spaces. */
const isPlainNumber = (part: string) => /^(0|[1-9]\d*)$/.test(part)

/** Says what is wrong or missing in an IP address while the user types it. Null if the text is empty or correct. */
export function ipAddressHint(text: string): string | null {
  if (!text) return null
  if (!text.includes('.')) return 'IP addresses use dots between numbers (e.g., 192.168.1.100)'
  const parts = text.split('.')
  const missing = 4 - parts.filter(Boolean).length
  if (missing > 0) {
    return `Need ${missing} more number${missing === 1 ? '' : 's'} (IP addresses have 4 parts)`
  }
  if (missing < 0) return 'Too many parts - IP addresses have exactly 4 numbers'
  if (parts.includes('')) return 'Missing number between dots'
  for (const part of parts) {
    const value = parseInt(part, 10)
    if (Number.isNaN(value)) return 'IP addresses only contain numbers'
    if (value < 0 || value > 255) return `"${part}" is invalid - each number must be 0-255`
    if (!isPlainNumber(part)) return 'Remove leading zeros'
  }
  return null
}

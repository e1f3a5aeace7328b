const NAMED: Record<string, string> = { amp: '&', apos: "'", gt: '>', lt: '<', quot: '"' }
const LAST_CODE_POINT = 0x10ffff

/**
 * Makes plain text of a name that a TV sent with its special characters escaped. Decodes once: what was
 * escaped twice keeps one escape. What can't be decoded stays as written.
 */
export function decodeHtmlEntities(text: string): string {
  return text.replace(
    /&(?:(amp|apos|gt|lt|quot)|#x([\da-f]+)|#([\da-f]+));/gi,
    (entity, name, hex, decimal) => {
      if (name) return NAMED[name.toLowerCase()] ?? entity
      const codePoint = hex ? parseInt(hex, 16) : parseInt(decimal, 10)
      return codePoint <= LAST_CODE_POINT ? String.fromCodePoint(codePoint) : entity
    },
  )
}

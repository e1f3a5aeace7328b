const NAMED: Record<string, string> = { amp: '&', apos: "'", gt: '>', lt: '<', quot: '"' }
const LAST_CODE_POINT = 0x10ffff

/**
 * Decodes the HTML entities that some TVs have in their names: numbers such as "&#228;", and the names `amp`, `apos`,
 * `gt`, `lt` and `quot`. All other entities stay as they are. Text that was escaped twice is decoded only once.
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

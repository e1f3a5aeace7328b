/** Replaces line ends, tabs and other control characters by spaces. */
export const withoutControlCharacters = (text: string) => text.replace(/[\p{Cc}\u2028\u2029]/gu, ' ')

/**
 * Prepares a label for a menu that the system draws. Leaves out the symbol "⏻", because many fonts don't have it. The
 * menu would show an empty box in its place.
 */
export const toTrayLabel = (label: string) => withoutControlCharacters(label).replace(/^⏻\s*/, '')

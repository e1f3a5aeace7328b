/** Replaces line ends, tabs and other control characters by spaces. */
export const withoutControlCharacters = (text: string) => text.replace(/[\p{Cc}\u2028\u2029]/gu, ' ')

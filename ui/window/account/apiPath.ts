/**
 * An address on the account server, with the ids in it encoded. Dots are refused, as encoding doesn't change them:
 * with ".." for a picture's id, "delete this picture" would delete its whole collection.
 */
export function apiPath(texts: TemplateStringsArray, ...ids: (string | number | null | undefined)[]): string {
  return String.raw({ raw: texts }, ...ids.map(partOf))
}

function partOf(id: string | number | null | undefined): string {
  const text = String(id ?? '')
  if (['', '.', '..'].includes(text)) throw new Error('This item has no valid id')
  return encodeURIComponent(text)
}

/**
 * Builds a path on the account server and encodes the ids in it. Throws if an id is missing, "." or "..", because
 * encoding doesn't change dots: with ".." as a picture's id, a request to delete the picture would delete its whole
 * collection.
 */
export function apiPath(texts: TemplateStringsArray, ...ids: (string | number | null | undefined)[]): string {
  return String.raw({ raw: texts }, ...ids.map(encodeIdOrThrow))
}

function encodeIdOrThrow(id: string | number | null | undefined): string {
  const text = String(id ?? '')
  if (['', '.', '..'].includes(text)) throw new Error('This item has no valid id')
  return encodeURIComponent(text)
}

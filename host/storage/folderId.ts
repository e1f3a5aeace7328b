const LEAD_ELSEWHERE = ['', '.', '..', '__proto__']

/** An id as the name of its folder and of its member in a record; null when it could lead anywhere else. */
export function toFolderId(id: unknown): string | null {
  const text = typeof id === 'number' ? String(id) : id
  const isName = typeof text === 'string' && !LEAD_ELSEWHERE.includes(text) && !/[/\\\0]/.test(text)
  return isName ? text : null
}

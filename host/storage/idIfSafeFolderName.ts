const LEAD_ELSEWHERE = ['', '.', '..', '__proto__']

/**
 * Returns the id if it is safe as a folder's name and as an object's key, otherwise null. For example, ".." isn't safe.
 */
export function idIfSafeFolderName(id: unknown): string | null {
  const text = typeof id === 'number' ? String(id) : id
  const isName = typeof text === 'string' && !LEAD_ELSEWHERE.includes(text) && !/[/\\\0]/.test(text)
  return isName ? text : null
}

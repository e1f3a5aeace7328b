/** Joins class names. Skips false, null and undefined. */
export function joinClassNames(...names: Array<string | false | null | undefined>): string {
  return names.filter(Boolean).join(' ')
}

/** Positive if the first version is newer, negative if the second one is. Missing and invalid parts count as 0. */
export function compareVersions(one: string, other: string): number {
  const parts = [one, other].map((version) => version.split('.').map((part) => Number(part) || 0))
  const [left = [], right = []] = parts
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

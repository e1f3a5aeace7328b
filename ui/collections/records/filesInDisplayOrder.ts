import type { Artwork } from '../../../shared/artwork'
import { AccountRowMatcher } from '../../../shared/artwork/accountRowMatcher'

/**
 * Sorts a collection's files. Files whose pictures aren't on the account come first, the newest at the top. The others
 * follow in the order that their pictures have on the account. `accountRows` are the account's pictures.
 */
export function filesInDisplayOrder(files: readonly Artwork[], accountRows: readonly Artwork[]): Artwork[] {
  const matcher = new AccountRowMatcher(accountRows)
  const places = new Map(files.map((file) => [file, matcher.findConfirmedOrFirst(file)?.index ?? -1]))
  const placeOf = (file: Artwork) => places.get(file)!
  const ownFirst = files.filter((file) => placeOf(file) < 0).sort(newestFirst)
  const others = files.filter((file) => placeOf(file) >= 0)
  return [...ownFirst, ...others.sort((left, right) => placeOf(left) - placeOf(right))]
}

/**
 * Photos that were added in the same millisecond keep their order. If they were sorted by `order`, they would change
 * places at each refresh, because the library stores the result of `filesInDisplayOrder` in `order`.
 */
const newestFirst = (left: Artwork, right: Artwork) => timeOf(right) - timeOf(left)

const timeOf = ({ createdAt }: Artwork) => new Date(createdAt ?? 0).getTime() || 0

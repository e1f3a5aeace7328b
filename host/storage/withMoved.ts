/** Returns a copy of the record in which the value of `from` belongs to `to`, unless `to` has a value already. */
export function withMoved<T>(
  record: Readonly<Record<string, T>>,
  from: string,
  to: string,
): Record<string, T> {
  const { [from]: moved, ...others } = record
  return moved === undefined || Object.hasOwn(others, to) ? others : { ...others, [to]: moved }
}

/** Returns a copy of the record in which two keys have swapped their values. */
export function withExchanged<T>(
  record: Readonly<Record<string, T>>,
  left: string,
  right: string,
): Record<string, T> {
  const { [left]: ofLeft, [right]: ofRight, ...others } = record
  return {
    ...others,
    ...(ofRight !== undefined && { [left]: ofRight }),
    ...(ofLeft !== undefined && { [right]: ofLeft }),
  }
}

/** The same record, with what stands under two of its keys exchanged. */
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

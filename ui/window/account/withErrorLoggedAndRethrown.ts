/** Runs an operation, and logs and rethrows its error. The error of a cancelled operation isn't logged. */
export async function withErrorLoggedAndRethrown<Result>(
  label: string,
  operation: () => Promise<Result>,
  signal?: AbortSignal,
): Promise<Result> {
  try {
    return await operation()
  } catch (error) {
    if (!signal?.aborted) console.error(label, error)
    throw error
  }
}

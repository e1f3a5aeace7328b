/** Runs an operation, and logs and rethrows its error. The error of a cancelled operation isn't logged. */
export async function logged<Result>(
  label: string,
  operation: () => Promise<Result>,
  until?: AbortSignal,
): Promise<Result> {
  try {
    return await operation()
  } catch (error) {
    if (!until?.aborted) console.error(label, error)
    throw error
  }
}

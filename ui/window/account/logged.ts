/** Writes a failure down and passes it on. What was given up has not failed. */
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

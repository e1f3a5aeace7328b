/** Writes a failure down and passes it on. */
export async function logged<Result>(label: string, operation: () => Promise<Result>): Promise<Result> {
  try {
    return await operation()
  } catch (error) {
    console.error(label, error)
    throw error
  }
}

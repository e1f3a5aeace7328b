/**
 * Reads the whole body of a response. Returns null if the body exceeds the limit, because a server could send data
 * forever.
 */
export async function readBodyOrNullIfTooLong({ body }: Response, mostBytes: number): Promise<Buffer | null> {
  const parts: Uint8Array[] = []
  let length = 0
  // Leaving the loop early closes the connection.
  for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
    length += part.length
    if (length > mostBytes) return null
    parts.push(part)
  }
  return Buffer.concat(parts, length)
}

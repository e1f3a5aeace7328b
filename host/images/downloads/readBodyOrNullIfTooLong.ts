/**
 * Reads the whole body of a response. Returns null if the body exceeds the limit, because a server could send data
 * forever. Calls `heard` each time a part of the body has arrived.
 */
export async function readBodyOrNullIfTooLong(
  { body }: Response,
  mostBytes: number,
  heard = () => {},
): Promise<Buffer | null> {
  const parts: Uint8Array[] = []
  let length = 0
  // Leaving the loop early closes the connection.
  for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
    heard()
    length += part.length
    if (length > mostBytes) return null
    parts.push(part)
  }
  return Buffer.concat(parts, length)
}

/** The whole body, or null as soon as there is more of it than anybody wants: a server may go on for ever. */
export async function readAtMost({ body }: Response, mostBytes: number): Promise<Buffer | null> {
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

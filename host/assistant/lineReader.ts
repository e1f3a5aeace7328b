const LINE_FEED = 10

/**
 * Cuts what arrives in pieces into lines, without white space around them and without empty ones. A picture is one line
 * of 40 MiB, so the pieces are joined once, at its end.
 */
export class LineReader {
  private parts: Buffer[] = []
  /** Bytes of the line that has no end yet. */
  unfinished = 0

  constructor(private readonly onLine: (line: string) => void) {}

  push(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(LINE_FEED); end >= 0; end = chunk.indexOf(LINE_FEED, start)) {
      const line = Buffer.concat([...this.parts, chunk.subarray(start, end)])
        .toString()
        .trim()
      this.parts = []
      this.unfinished = 0
      start = end + 1
      if (line) this.onLine(line)
    }
    if (start === chunk.length) return
    this.parts.push(chunk.subarray(start))
    this.unfinished += chunk.length - start
  }
}

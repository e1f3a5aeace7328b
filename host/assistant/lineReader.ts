const LINE_FEED = 10

/**
 * Splits incoming data into trimmed lines and skips empty ones. A line with a picture can have 40 MiB, so the parts of
 * a line are joined only once, when the line is complete.
 */
export class LineReader {
  private parts: Buffer[] = []
  /** The size in bytes of the line that isn't complete yet. */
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

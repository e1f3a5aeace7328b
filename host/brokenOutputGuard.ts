type Write = NodeJS.WriteStream['write']

/**
 * Prevents the host from crashing when it writes to the console after the terminal that started it was closed. Such
 * output is dropped. Other errors of the streams are thrown as usual.
 */
export function guardAgainstBrokenOutputPipe(...streams: Pick<NodeJS.WriteStream, 'on' | 'write'>[]): void {
  for (const stream of streams) {
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EPIPE') stream.write = dropOutput
      else {
        setImmediate(() => {
          throw error
        })
      }
    })
  }
}

const dropOutput = ((_data: unknown, ...rest: unknown[]) => {
  const callback = rest.find((argument): argument is () => void => typeof argument === 'function')
  if (callback) setImmediate(callback)
  return true
}) as Write

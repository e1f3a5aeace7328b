type Write = NodeJS.WriteStream['write']

/**
 * Keeps console output from ending the host when the terminal that started it has gone: from then on it is
 * dropped. Any other trouble with the stream is raised as it would have been.
 */
export function guardAgainstBrokenOutputPipe(...streams: Pick<NodeJS.WriteStream, 'on' | 'write'>[]): void {
  for (const stream of streams) {
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EPIPE') stream.write = dropped
      else {
        setImmediate(() => {
          throw error
        })
      }
    })
  }
}

const dropped = ((_data: unknown, ...rest: unknown[]) => {
  const callback = rest.find((argument): argument is () => void => typeof argument === 'function')
  if (callback) setImmediate(callback)
  return true
}) as Write

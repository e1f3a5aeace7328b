import { guardAgainstBrokenOutputPipe } from '../../brokenOutputGuard'
import type { PictureAnswer, PictureQuestion } from './pictureProcess'
import { createInProcessPictureWork, type PictureWork } from './pictureWork'

// The program of the picture process. `PictureProcess` starts it and sends it the work.
guardAgainstBrokenOutputPipe(process.stdout, process.stderr)
const work = createInProcessPictureWork()

process.on('message', ({ id, name, args }: PictureQuestion) => {
  const run = work[name as keyof PictureWork] as (...args: unknown[]) => Promise<unknown>
  run(...args).then(
    (value) => answer({ id, value }),
    (error: Error & { code?: string }) =>
      answer({ id, failure: { message: error.message, code: error.code, stack: error.stack } }),
  )
})
const answer = (message: PictureAnswer) => process.send!(message)
// Tells the host that the program runs. The ids of pictures begin at 1.
answer({ id: 0 })

// Ctrl+C in a terminal reaches this process, too, but the host may still need pictures until it has quit.
process.on('SIGINT', () => {})
// The host is gone. An ordinary exit would wait for the pictures that are being decoded.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))

import { parentPort } from 'node:worker_threads'
import { paintWork } from './studio'
import type { Commission } from './threads'
import { findWork } from './works'

// The program of one painting thread: a commission comes in, a picture goes out, or the reason why there is none.
parentPort!.on('message', ({ id, width, height }: Commission) => {
  paintWork(findWork(id)!, width, height).then(
    (picture) => parentPort!.postMessage(picture),
    (error: unknown) => parentPort!.postMessage(String(error)),
  )
})

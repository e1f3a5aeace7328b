import { parentPort } from 'node:worker_threads'
import { paintOrder } from './orders'
import { paintWork } from './studio'
import type { Commission } from './threads'
import { findWork } from './works'

const carryOut = (commission: Commission) =>
  'id' in commission
    ? paintWork(findWork(commission.id)!, commission.width, commission.height)
    : paintOrder(commission)

// The program of one painting thread: a commission comes in, a picture goes out, or the reason why there is none.
parentPort!.on('message', (commission: Commission) => {
  carryOut(commission).then(
    (picture) => parentPort!.postMessage(picture),
    (error: unknown) => parentPort!.postMessage(String(error)),
  )
})

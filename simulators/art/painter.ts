import { parentPort } from 'node:worker_threads'
import { paintOrder } from './orders'
import { paintWork } from './studio'
import type { Commission } from './threads'
import { findWork } from './works'

const carryOut = (commission: Commission) =>
  'id' in commission
    ? paintWork(findWork(commission.id)!, commission.width, commission.height)
    : paintOrder(commission)

// The program of a painting thread. It receives an order and answers with a picture or, after a failure, a text.
parentPort!.on('message', (commission: Commission) => {
  carryOut(commission).then(
    (picture) => parentPort!.postMessage(picture),
    (error: unknown) => parentPort!.postMessage(String(error)),
  )
})

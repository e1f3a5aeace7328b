import { parentPort } from 'node:worker_threads'
import { paintFromPrompt } from './aiPaintings'
import { paintWorkAsJpeg } from './paintWorkAsJpeg'
import type { PaintingJob } from './paintingWorkerPool'
import { findWork } from './works'

const paintJob = (job: PaintingJob) =>
  'id' in job ? paintWorkAsJpeg(findWork(job.id)!, job.width, job.height) : paintFromPrompt(job)

// The program that runs in each thread of `PaintingWorkerPool`. It answers each job with a JPEG or, if that fails, with
// an error message.
parentPort!.on('message', (job: PaintingJob) => {
  paintJob(job).then(
    (picture) => parentPort!.postMessage(picture),
    (error: unknown) => parentPort!.postMessage(String(error)),
  )
})

import { setTimeout as pause } from 'node:timers/promises'
import type { JsonObject } from '../../../shared/jsonObject'

/**
 * The longest time to wait for the result of a tool. AI apps give up after a minute, and would say that the tool has
 * failed. But an automation that syncs a collection can run for an hour, and ten pictures for one TV take minutes.
 */
const ANSWER_WITHIN_MS = 45_000

/** Returns the result of `work`. If `work` takes too long, returns `stillRunning` instead, and `work` continues. */
export const resultOrStillRunning = (
  work: Promise<JsonObject>,
  stillRunning: JsonObject,
  answerWithinMs = ANSWER_WITHIN_MS,
): Promise<JsonObject> => Promise.race([work, pause(answerWithinMs, stillRunning, { ref: false })])

/*
 * Keeps a person's automations as plain JSON objects, with nearly all fields stored as the
 * application sends them. `withRequiredSignIn` hands the signed-in person to each handler. Updates
 * change the stored object in place, while creating and deleting put a new array on the person.
 */
import { randomUUID } from 'node:crypto'
import { HttpError, withRequiredSignIn, type Routes } from '../routing'
import { textOrNumberAsString } from '../jsonFields'
import type { JsonObject, Person } from '../accountState'

/**
 * Returns the stored object itself, which is why `Object.assign` on the result is enough to save a
 * change.
 */
function findAutomationOrThrow({ automations }: Person, id = ''): JsonObject {
  const found = automations.find((automation) => automation.id === id)
  if (!found) throw new HttpError(404, 'Automation not found')
  return found
}

/**
 * The fields that the application sends after a run. It sends `enabled` and `completedAt` only after a one-time run.
 */
const runFields = ['lastRunAt', 'lastRunFinishedAt', 'lastRunStatus', 'lastError', 'enabled', 'completedAt']

/** Answers requests to read and change the automations in a person's account. */
export const automationRoutes: Routes = withRequiredSignIn({
  'GET /api/user-automations': ({ automations }) => ({ automations }),

  'POST /api/user-automations': (person, { body }) => {
    const now = new Date().toISOString()
    // An id that the application sends is kept as text. Posting the same id again therefore
    // replaces the older automation and moves it to the end of the list.
    const id = textOrNumberAsString(body.id) ?? randomUUID()
    const automation = { ...body, id, createdAt: body.createdAt ?? now, updatedAt: now }
    person.automations = [...person.automations.filter((other) => other.id !== id), automation]
    return { automation }
  },

  'PUT /api/user-automations/:id': (person, { params, body }) => ({
    automation: Object.assign(findAutomationOrThrow(person, params.id), body, { id: params.id }),
  }),

  'PATCH /api/user-automations/:id/runtime': (person, { params, body }) => {
    // Checked before anything is assigned, so a request with one unknown field changes nothing.
    const unknown = Object.keys(body).find((field) => !runFields.includes(field))
    if (unknown) throw new HttpError(400, `${unknown} is not run metadata`)
    return { automation: Object.assign(findAutomationOrThrow(person, params.id), body) }
  },

  'DELETE /api/user-automations/:id': (person, { params }) => {
    // Looking it up first makes an unknown id a 404 instead of a success that deleted nothing.
    const found = findAutomationOrThrow(person, params.id)
    person.automations = person.automations.filter((automation) => automation !== found)
    return { success: true }
  },
})

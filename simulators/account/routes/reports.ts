/*
 * Appends what the application sends to lists in the shared state. A heartbeat must carry the
 * expected identity, a diagnostics report needs a signed-in person, and a download is recorded
 * without either check.
 */
import { randomUUID } from 'node:crypto'
import { HttpError, withRequiredSignIn, type Routes } from '../routing'
import { isJsonObject, textOrNumberAsString } from '../jsonFields'

/** Stores the application's reports about its installations, downloaded pictures and problems. */
export const reportRoutes: Routes = {
  'POST /api/app-installations/heartbeat': ({ request, identity, state, body, person }) => {
    // Only the part before the first ", " is compared, so "abc, Bearer xyz" gives "abc".
    const [given] = (request.headers.authorization ?? '').split(', ')
    if (given !== identity) throw new HttpError(401, 'Unknown application')
    if (!textOrNumberAsString(body.installation_id)) throw new HttpError(400, 'installation_id is missing')
    // `user_id` comes after the spread so that the body can't set it. It is null if nobody is
    // signed in.
    state.heartbeats.push({ ...body, user_id: person?.id ?? null })
    return { ok: true }
  },

  'POST /store': ({ state, body }) => {
    state.downloads.push({ ...body, at: new Date().toISOString() })
    return { success: true }
  },

  ...withRequiredSignIn({
    'POST /api/diagnostics/reports': (person, { state, body }) => {
      if (!isJsonObject(body.report)) throw new HttpError(400, 'The report is missing')
      const id = randomUUID()
      // 30 days of 86,400,000 ms each. The date goes only into the answer, not into the stored
      // report.
      const expires = new Date(Date.now() + 30 * 86_400_000).toISOString()
      state.reports.push({ id, user_id: person.id, report: body.report })
      return { report_id: id, expires_at: expires }
    },
  }),
}

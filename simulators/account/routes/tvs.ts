import { HttpError, withRequiredSignIn, type Routes } from '../routing'
import type { JsonObject } from '../accountState'
import { objectsIn, textOrNumberAsString } from '../jsonFields'

/** Answers requests to read and replace the list of TVs in a person's account. */
export const tvRoutes: Routes = withRequiredSignIn({
  'GET /api/user-tvs': (person) => person.tvList,

  'PUT /api/user-tvs': (person, { body }) => {
    if (!Array.isArray(body.tvs)) throw new HttpError(400, 'tvs must be a list')
    person.tvList = {
      tvs: objectsIn(body.tvs).map(withoutOrientation),
      primaryDeviceKey: textOrNumberAsString(body.primaryDeviceKey),
      autoReconnectEnabled: body.autoReconnectEnabled === true,
    }
    return person.tvList
  },
})

/** Like the real account server, this one doesn't store a TV's orientation. Each computer asks the TV for it. */
function withoutOrientation(tv: JsonObject): JsonObject {
  const { orientation: _, reportedOrientation: _reported, orientationOverride: _override, ...others } = tv
  return others
}

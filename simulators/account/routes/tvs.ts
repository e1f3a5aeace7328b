import { objectsIn, HttpError, requireSignIn, textOrNull, type Routes } from '../routing'

/** The list of TVs that a person's account stores. */
export const tvRoutes: Routes = requireSignIn({
  'GET /api/user-tvs': (person) => person.tvList,

  'PUT /api/user-tvs': (person, { body }) => {
    if (!Array.isArray(body.tvs)) throw new HttpError(400, 'tvs must be a list')
    person.tvList = {
      tvs: objectsIn(body.tvs),
      primaryDeviceKey: textOrNull(body.primaryDeviceKey),
      autoReconnectEnabled: body.autoReconnectEnabled === true,
    }
    return person.tvList
  },
})

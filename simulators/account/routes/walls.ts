/*
 * Stores walls and the setups that belong to them in the signed-in person's account. A wall must
 * be saved before a setup can refer to it, and saving a list of walls replaces the old list.
 */
import { HttpError, withRequiredSignIn, type Routes } from '../routing'
import { objectsIn, textOrNumberAsString } from '../jsonFields'
import type { Person } from '../accountState'
import { saveUploadedPicture } from './pictures'

const wallsAndScenesOf = ({ walls, setups }: Person) => ({ walls, setups })

/**
 * Answers requests to read and change the walls and scenes in a person's account. The account server calls scenes
 * "setups".
 */
export const wallRoutes: Routes = withRequiredSignIn({
  'GET /api/user-walls': wallsAndScenesOf,

  'PUT /api/user-walls': (person, { body }) => {
    if (!Array.isArray(body.walls)) throw new HttpError(400, 'walls must be a list')
    const updatedAt = new Date().toISOString()
    person.walls = objectsIn(body.walls).map((wall) => ({ ...wall, updatedAt }))
    // Compares with the walls assigned just above, so the order matters. Setups whose wall isn't
    // in the new list are dropped.
    person.setups = person.setups.filter(({ wallId }) => person.walls.some(({ id }) => id === wallId))
    return wallsAndScenesOf(person)
  },

  'PUT /api/user-walls/setups/:id': (person, { params, body, origin, state }) => {
    if (!person.walls.some(({ id }) => id === body.wallId)) {
      // The message has the form of a database error, as if a foreign key had rejected the row.
      throw new HttpError(409, 'insert violates foreign key constraint "wall_setups_wall_id_fkey"')
    }
    const tvs = objectsIn(body.tvs).map(({ thumbBase64, ...tv }) => {
      const picture = textOrNumberAsString(thumbBase64)
      return picture ? { ...tv, thumbUrl: saveUploadedPicture(state, origin, picture) } : tv
    })
    // The id from the path and the rewritten TVs come after the body, so they win over its own
    // `id` and `tvs`.
    const setup = { ...body, id: params.id, tvs }
    person.setups = [...person.setups.filter(({ id }) => id !== params.id), setup]
    return setup
  },

  'DELETE /api/user-walls/setups/:id': (person, { params }) => {
    person.setups = person.setups.filter(({ id }) => id !== params.id)
    return { success: true }
  },
})

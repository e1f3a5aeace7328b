import { Reply, type Routes } from '../routing'
import { escape, page } from './signIn'

/** For a person who tries the application: who can sign in, and the mail that the server has "sent". */
export const deskRoutes: Routes = {
  'GET /': ({ state }) => {
    const people = state.people
      .filter(({ providers }) => providers.length > 0)
      .map(({ email, providers }) => `<li>${escape(email)} (${providers.join(', ')})`)
    const mails = state.mails.map(
      ({ to, subject, link }) => `<li>To ${escape(to)}: <a href="${escape(link)}">${escape(subject)}</a>`,
    )
    return new Reply({
      body: page(
        'Simulated account server',
        `<h2>People</h2><ul>${people.join('')}</ul><h2>Mail</h2><ul>${mails.join('') || '<li>None yet'}</ul>`,
      ),
    })
  },
}

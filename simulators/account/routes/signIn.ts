/*
 * Creates accounts, starts and ends sessions, and changes passwords and email addresses. Handlers
 * find or add a person in `state.people`, and a successful JSON sign-in ends in `signedInAnswer`,
 * which starts a session and describes its user. The browser sign-ins for Google and Apple instead
 * redirect to a checked callback address with the tokens in its query. A sign-up or a change of
 * address also records a mail whose link leads to `/confirm`, where the address is marked as
 * confirmed.
 */
import { randomUUID } from 'node:crypto'
import {
  allowOnlySameOriginWithPagePassword,
  HttpError,
  CustomResponse,
  withRequiredSignIn,
  type RouteCall,
  type Routes,
} from '../routing'
import { textOrNumberAsString } from '../jsonFields'
import { escapeHtml, htmlPage } from '../html'
import {
  saltAndHashPassword,
  newPerson,
  isPasswordCorrect,
  type JsonObject,
  type Person,
  type Provider,
} from '../accountState'
import { findSignIn, refreshSession, startSession } from '../sessions'

/** A person in the form that the application gets and stores. */
function toUser(person: Person): JsonObject {
  // The stored password stays out of the answer; `has_password` only tells whether there is one.
  // The order of `providers` matters, because the first one is reported as the main provider:
  // somebody who signed up by email and later used Google still has "email" there.
  const { id, email, emailConfirmedAt, displayName, providers, password, createdAt } = person
  return {
    id,
    email,
    email_confirmed_at: emailConfirmedAt,
    created_at: createdAt,
    user_metadata: { display_name: displayName, full_name: displayName, has_password: password !== null },
    app_metadata: { provider: providers[0] ?? 'email', providers },
  }
}

const identitiesOf = ({ providers }: Person) => providers.map((provider) => ({ provider }))

/**
 * Starts a new session on each call. The token life is read at that moment, so a setting changed
 * while the server runs applies from the next sign-in.
 */
const signedInAnswer = ({ state, behaviour }: RouteCall, person: Person) => ({
  session: startSession(state, person, behaviour.tokenLifeSeconds),
  user: toUser(person),
  identities: identitiesOf(person),
})

const findPerson = ({ state }: RouteCall, email: unknown): Person | undefined =>
  state.people.find((person) => person.email.toLowerCase() === String(email).trim().toLowerCase())

/** The application's real server sends the message of a sign-in error in two fields, so this server does the same. */
const refusal = (status: number, message: string) => new HttpError(status, message, { message })

/**
 * Only records the mail in the state. `path` must begin with a slash because `origin` has none at
 * its end.
 */
function sendMail({ state, origin }: RouteCall, to: string, subject: string, path: string): void {
  state.mails.push({ to, subject, link: `${origin}${path}` })
}

/**
 * Returns the password typed as a string, so callers can hash the result directly. Six characters
 * are enough: "abcdef" passes and "abcde" is refused.
 */
function validPasswordOrThrow(password: unknown): string {
  if (typeof password === 'string' && password.length >= 6) return password
  throw refusal(400, 'Password should be at least 6 characters.')
}

export const signInRoutes: Routes = {
  'POST /api/auth/signup': (call) => {
    const email = String(call.body.email ?? '').trim()
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) throw refusal(400, 'Enter a valid email address.')
    const password = validPasswordOrThrow(call.body.password)
    if (findPerson(call, email)) throw refusal(400, 'An account with this email already exists.')
    const person = newPerson(email, {
      emailConfirmedAt: null,
      displayName: textOrNumberAsString(call.body.display_name),
      providers: ['email'],
      password: saltAndHashPassword(password),
    })
    // Added only after the address, the password and the duplicate check have passed, so a refused
    // sign-up leaves no account behind.
    call.state.people.push(person)
    sendMail(call, email, 'Confirm your email address', `/confirm?person=${person.id}`)
    // The confirmation mail is recorded in both cases. This setting only decides whether the
    // person gets a session at once.
    return call.behaviour.signUpNeedsLink
      ? { user: toUser(person), session: null }
      : signedInAnswer(call, person)
  },

  'POST /api/auth/login': (call) => {
    const person = findPerson(call, call.body.email)
    // An unknown address and a wrong password get the same answer, so the caller can't tell which
    // of them was wrong.
    if (!person || !isPasswordCorrect(person, call.body.password))
      throw refusal(401, 'Invalid login credentials')
    // Comes after the password check, so only a caller with the right password learns that the
    // address is unconfirmed.
    if (call.behaviour.signUpNeedsLink && !person.emailConfirmedAt) throw refusal(403, 'Email not confirmed')
    return signedInAnswer(call, person)
  },

  'POST /api/auth/refresh': (call) => {
    const session = refreshSession(call.state, call.body.refresh_token, call.behaviour.tokenLifeSeconds)
    if (!session) throw new HttpError(401, 'Invalid refresh token')
    // The refreshed session is used to look up its own person. `findSignIn` is given the token in
    // the form of an `Authorization` header, hence the "Bearer " prefix.
    const person = findSignIn(call.state, `Bearer ${session.access_token}`)?.person
    return { session, user: person && toUser(person) }
  },

  'POST /api/auth/logout': ({ state, signIn: current }) => {
    // Removes only the sign-in that made this request, so the person's other sign-ins continue.
    // Without a current sign-in nothing is removed, and the answer is still a success.
    state.signIns = state.signIns.filter((entry) => entry !== current)
    return { success: true }
  },

  'POST /api/auth/verify': ({ person }) => {
    if (!person) throw new HttpError(401, 'Invalid or expired token')
    return { valid: true, user: toUser(person) }
  },

  'POST /api/auth/apple/native': (call) => {
    const { authorization_code: code, identity_token: token, user, email } = call.body
    // This route has no step that asks for the page password, so it is closed while the server has
    // one.
    if (call.pagePassword) throw refusal(403, 'Sign in with the password instead.')
    if (!textOrNumberAsString(code) || !textOrNumberAsString(token))
      throw new HttpError(400, 'Apple sent no authorization')
    const address =
      textOrNumberAsString(email) ?? `${textOrNumberAsString(user) ?? 'someone'}@privaterelay.example`
    return signedInAnswer(call, findOrCreatePerson(call, 'apple', address))
  },

  // On these pages, anybody can sign in to any account without its password, so they are protected from other websites.
  ...allowOnlySameOriginWithPagePassword({
    'GET /api/auth/google': (call) => signInWithProvider(call, 'google'),
    'GET /api/auth/apple': (call) => signInWithProvider(call, 'apple'),
  }),

  'GET /confirm': ({ state, request }) => {
    const person = state.people.find(({ id }) => id === request.query.get('person'))
    if (!person) throw new HttpError(404, 'This link is not valid any more')
    // One page serves both kinds of link. A link from a sign-up has no `email`, so the address
    // stays; a link from a change of address carries the new one, which takes effect only here.
    person.email = request.query.get('email') ?? person.email
    person.emailConfirmedAt = new Date().toISOString()
    return new CustomResponse({
      body: htmlPage('Email confirmed', `<p>${escapeHtml(person.email)} is confirmed.</p>`),
    })
  },

  ...withRequiredSignIn({
    'POST /api/auth/add-password': (person, call) => {
      person.password = saltAndHashPassword(validPasswordOrThrow(call.body.password))
      // The check keeps "email" from being listed twice if the person already has a password.
      if (!person.providers.includes('email')) person.providers.push('email')
      const session = refreshSession(call.state, call.body.refresh_token, call.behaviour.tokenLifeSeconds)
      return { session, user: toUser(person), identities: identitiesOf(person) }
    },

    'GET /api/user/profile': (person) => ({ user: toUser(person) }),

    'POST /api/user/change-email': (person, call) => {
      const email = textOrNumberAsString(call.body.email)
      if (!email) throw new HttpError(400, 'Enter a valid email address.')
      // This also refuses the person's own current address, because the search covers everybody.
      if (findPerson(call, email)) throw new HttpError(400, 'This email address is already in use.')
      const link = `/confirm?person=${person.id}&email=${encodeURIComponent(email)}`
      sendMail(call, email, 'Confirm your new email address', link)
      return { message: 'Confirmation email sent' }
    },

    'POST /api/user/change-password': (person, { body }) => {
      // The current password is checked first, and the new one is validated before it is assigned,
      // so a failure of either leaves the old password in force.
      if (!isPasswordCorrect(person, body.currentPassword))
        throw new HttpError(400, 'Current password is incorrect')
      person.password = saltAndHashPassword(validPasswordOrThrow(body.newPassword))
      return { message: 'Password updated' }
    },

    'DELETE /api/user/account': (person, { state }) => {
      state.people = state.people.filter((other) => other !== person)
      // Goes together with the removal above, so that no sign-in is left pointing to a deleted
      // person.
      state.signIns = state.signIns.filter(({ personId }) => personId !== person.id)
      return { success: true }
    },
  }),
}

/**
 * An address that is already known joins the existing account instead of creating a second one. If
 * an email account signs in with Google, its providers become "email" and "google".
 */
function findOrCreatePerson(call: RouteCall, provider: Provider, email: string): Person {
  const known = findPerson(call, email)
  if (known) {
    if (!known.providers.includes(provider)) known.providers.push(provider)
    return known
  }
  const person = newPerson(email, {
    id: randomUUID(),
    providers: [provider],
    displayName: email.split('@')[0],
  })
  call.state.people.push(person)
  return person
}

/**
 * The address to which the browser returns after a sign-in, with the new tokens. Throws unless the application can
 * receive the tokens at this address, because they give access to the account.
 */
function allowedCallbackOrThrow({ request, callbackPorts }: RouteCall): string {
  const wanted = request.query.get('redirect_uri') ?? ''
  const allowed = [
    'orvella://auth/callback',
    ...callbackPorts.map((port) => `http://127.0.0.1:${port}/auth/callback`),
  ]
  if (!allowed.includes(wanted)) throw new HttpError(400, 'This redirect address is not allowed')
  return wanted
}

function signInWithProvider(call: RouteCall, provider: 'google' | 'apple'): CustomResponse {
  // Checked before anything else because each redirect below goes to this address, including the
  // one that reports a refusal.
  const callback = allowedCallbackOrThrow(call)
  const { query } = call.request
  const { providerAnswer } = call.behaviour
  // An address set in the behaviour wins over one in the query.
  const email = typeof providerAnswer === 'object' ? providerAnswer.email : query.get('email')
  const back = (values: Record<string, string>) =>
    new CustomResponse({
      status: 302,
      headers: { Location: `${callback}?${new URLSearchParams({ provider, ...values }).toString()}` },
    })
  // Tested before the email, so a refusal wins even if the request names an account.
  if (providerAnswer === 'refuse' || query.has('refuse')) {
    return back({ error: 'access_denied', error_description: 'The user denied the request' })
  }
  if (email) {
    const person = findOrCreatePerson(call, provider, email)
    const session = startSession(call.state, person, call.behaviour.tokenLifeSeconds)
    return back({ access_token: session.access_token, refresh_token: session.refresh_token })
  }
  // With neither a refusal nor an email, the user gets a page to choose from. Its forms come back
  // to this route with `email` or `refuse` added to the query.
  return new CustomResponse({ body: accountChooserPage(call, provider) })
}

function accountChooserPage({ state, request }: RouteCall, provider: 'google' | 'apple'): string {
  const name = provider === 'google' ? 'Google' : 'Apple'
  // Submitting a GET form replaces the query of the address, so the present values are repeated as
  // hidden fields. Without them, `redirect_uri` would be lost and the next request refused.
  const hidden = [...request.query].map(
    ([key, value]) => `<input type="hidden" name="${escapeHtml(key)}" value="${escapeHtml(value)}">`,
  )
  const accounts = state.people
    .filter(({ providers }) => providers.length > 0)
    .map(({ email }) => `<button name="email" value="${escapeHtml(email)}">${escapeHtml(email)}</button>`)
  return htmlPage(
    `Sign in with ${name}`,
    `<p>This page plays ${name}. Choose who signs in to Orvella.</p>
<form>${hidden.join('')}${accounts.join('')}</form>
<form>${hidden.join('')}<input name="email" type="email" required placeholder="somebody@else.example"><button>Use this account</button></form>
<form>${hidden.join('')}<button name="refuse" value="1">Cancel</button></form>`,
  )
}

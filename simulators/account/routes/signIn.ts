import { randomUUID } from 'node:crypto'
import { ownPages, Refusal, Reply, signedIn, textOf, type Call, type Routes } from '../routing'
import { hiddenPassword, newPerson, passwordFits, type Fields, type Person, type Provider } from '../state'
import { readToken, refresh, signIn } from '../tokens'

/** A person in the form that the application gets and stores. */
function toUser(person: Person): Fields {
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

const signedInAnswer = ({ state, behaviour }: Call, person: Person) => ({
  session: signIn(state, person, behaviour.tokenLifeSeconds),
  user: toUser(person),
  identities: identitiesOf(person),
})

const findPerson = ({ state }: Call, email: unknown): Person | undefined =>
  state.people.find((person) => person.email.toLowerCase() === String(email).trim().toLowerCase())

/** Sign-in errors have their message in two fields, because the real server sends both. */
const refuse = (status: number, message: string) => new Refusal(status, message, { message })

function sendMail({ state, origin }: Call, to: string, subject: string, path: string): void {
  state.mails.push({ to, subject, link: `${origin}${path}` })
}

function checkPassword(password: unknown): string {
  if (typeof password === 'string' && password.length >= 6) return password
  throw refuse(400, 'Password should be at least 6 characters.')
}

export const signInRoutes: Routes = {
  'POST /api/auth/signup': (call) => {
    const email = String(call.body.email ?? '').trim()
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) throw refuse(400, 'Enter a valid email address.')
    const password = checkPassword(call.body.password)
    if (findPerson(call, email)) throw refuse(400, 'An account with this email already exists.')
    const person = newPerson(email, {
      emailConfirmedAt: null,
      displayName: textOf(call.body.display_name),
      providers: ['email'],
      password: hiddenPassword(password),
    })
    call.state.people.push(person)
    sendMail(call, email, 'Confirm your email address', `/confirm?person=${person.id}`)
    return call.behaviour.signUpNeedsLink
      ? { user: toUser(person), session: null }
      : signedInAnswer(call, person)
  },

  'POST /api/auth/login': (call) => {
    const person = findPerson(call, call.body.email)
    if (!person || !passwordFits(person, call.body.password)) throw refuse(401, 'Invalid login credentials')
    if (call.behaviour.signUpNeedsLink && !person.emailConfirmedAt) throw refuse(403, 'Email not confirmed')
    return signedInAnswer(call, person)
  },

  'POST /api/auth/refresh': (call) => {
    const session = refresh(call.state, call.body.refresh_token, call.behaviour.tokenLifeSeconds)
    if (!session) throw new Refusal(401, 'Invalid refresh token')
    const person = readToken(call.state, `Bearer ${session.access_token}`)?.person
    return { session, user: person && toUser(person) }
  },

  'POST /api/auth/logout': ({ state, signIn: current }) => {
    state.signIns = state.signIns.filter((entry) => entry !== current)
    return { success: true }
  },

  'POST /api/auth/verify': ({ person }) => {
    if (!person) throw new Refusal(401, 'Invalid or expired token')
    return { valid: true, user: toUser(person) }
  },

  'POST /api/auth/apple/native': (call) => {
    const { authorization_code: code, identity_token: token, user, email } = call.body
    if (call.pagePassword) throw refuse(403, 'Sign in with the password instead.')
    if (!textOf(code) || !textOf(token)) throw new Refusal(400, 'Apple sent no authorization')
    const address = textOf(email) ?? `${textOf(user) ?? 'someone'}@privaterelay.example`
    return signedInAnswer(call, personOfProvider(call, 'apple', address))
  },

  // These pages sign in anybody without their own password.
  ...ownPages({
    'GET /api/auth/google': (call) => startProvider(call, 'google'),
    'GET /api/auth/apple': (call) => startProvider(call, 'apple'),
  }),

  'GET /confirm': ({ state, request }) => {
    const person = state.people.find(({ id }) => id === request.query.get('person'))
    if (!person) throw new Refusal(404, 'This link is not valid any more')
    person.email = request.query.get('email') ?? person.email
    person.emailConfirmedAt = new Date().toISOString()
    return new Reply({ body: page('Email confirmed', `<p>${escape(person.email)} is confirmed.</p>`) })
  },

  ...signedIn({
    'POST /api/auth/add-password': (person, call) => {
      person.password = hiddenPassword(checkPassword(call.body.password))
      if (!person.providers.includes('email')) person.providers.push('email')
      const session = refresh(call.state, call.body.refresh_token, call.behaviour.tokenLifeSeconds)
      return { session, user: toUser(person), identities: identitiesOf(person) }
    },

    'GET /api/user/profile': (person) => ({ user: toUser(person) }),

    'POST /api/user/change-email': (person, call) => {
      const email = textOf(call.body.email)
      if (!email) throw new Refusal(400, 'Enter a valid email address.')
      if (findPerson(call, email)) throw new Refusal(400, 'This email address is already in use.')
      const link = `/confirm?person=${person.id}&email=${encodeURIComponent(email)}`
      sendMail(call, email, 'Confirm your new email address', link)
      return { message: 'Confirmation email sent' }
    },

    'POST /api/user/change-password': (person, { body }) => {
      if (!passwordFits(person, body.currentPassword)) throw new Refusal(400, 'Current password is incorrect')
      person.password = hiddenPassword(checkPassword(body.newPassword))
      return { message: 'Password updated' }
    },

    'DELETE /api/user/account': (person, { state }) => {
      state.people = state.people.filter((other) => other !== person)
      state.signIns = state.signIns.filter(({ personId }) => personId !== person.id)
      return { success: true }
    },
  }),
}

function personOfProvider(call: Call, provider: Provider, email: string): Person {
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
 * The redirect address that gets the tokens. Throws unless it is one of the addresses at which the application waits
 * for them.
 */
function callbackOf({ request, callbackPorts }: Call): string {
  const wanted = request.query.get('redirect_uri') ?? ''
  const allowed = [
    'orvella://auth/callback',
    ...callbackPorts.map((port) => `http://127.0.0.1:${port}/auth/callback`),
  ]
  if (!allowed.includes(wanted)) throw new Refusal(400, 'This redirect address is not allowed')
  return wanted
}

function startProvider(call: Call, provider: 'google' | 'apple'): Reply {
  const callback = callbackOf(call)
  const { query } = call.request
  const { providerAnswer } = call.behaviour
  const email = typeof providerAnswer === 'object' ? providerAnswer.email : query.get('email')
  const back = (values: Record<string, string>) =>
    new Reply({
      status: 302,
      headers: { Location: `${callback}?${new URLSearchParams({ provider, ...values }).toString()}` },
    })
  if (providerAnswer === 'refuse' || query.has('refuse')) {
    return back({ error: 'access_denied', error_description: 'The user denied the request' })
  }
  if (email) {
    const person = personOfProvider(call, provider, email)
    const session = signIn(call.state, person, call.behaviour.tokenLifeSeconds)
    return back({ access_token: session.access_token, refresh_token: session.refresh_token })
  }
  return new Reply({ body: chooser(call, provider) })
}

function chooser({ state, request }: Call, provider: 'google' | 'apple'): string {
  const name = provider === 'google' ? 'Google' : 'Apple'
  const hidden = [...request.query].map(
    ([key, value]) => `<input type="hidden" name="${escape(key)}" value="${escape(value)}">`,
  )
  const accounts = state.people
    .filter(({ providers }) => providers.length > 0)
    .map(({ email }) => `<button name="email" value="${escape(email)}">${escape(email)}</button>`)
  return page(
    `Sign in with ${name}`,
    `<p>This page plays ${name}. Choose who signs in to Orvella.</p>
<form>${hidden.join('')}${accounts.join('')}</form>
<form>${hidden.join('')}<input name="email" type="email" required placeholder="somebody@else.example"><button>Use this account</button></form>
<form>${hidden.join('')}<button name="refuse" value="1">Cancel</button></form>`,
  )
}

export function page(title: string, body: string): string {
  return `<!doctype html><meta charset="utf-8"><title>${title}</title>
<style>body{font:16px sans-serif;max-width:26rem;margin:4rem auto;color:#1a1f28}button,input{font:inherit;display:block;width:100%;box-sizing:border-box;margin:.5rem 0;padding:.7rem}</style>
<h1>${title}</h1>${body}`
}

export const escape = (text: string): string =>
  text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)

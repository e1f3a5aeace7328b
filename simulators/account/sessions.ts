/*
 * Issues, renews and checks the signed tokens that keep a person signed in. The functions share
 * `state.signIns`: starting a session adds an entry, refreshing replaces the entry's refresh
 * token, and an access token leads back to its entry through the `sid` claim. Access tokens
 * themselves aren't stored, so removing an entry also ends those that haven't expired yet.
 */
import { createHmac, randomBytes, randomUUID } from 'node:crypto'
import type { AccountState, Person, SignIn } from './accountState'

export interface Session {
  access_token: string
  refresh_token: string
  token_type: 'bearer'
  expires_in: number
}

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url')
const sign = (text: string, { secret }: AccountState) =>
  createHmac('sha256', secret).update(text).digest('base64url')

export function startSession(state: AccountState, person: Person, lifeSeconds: number): Session {
  const entry: SignIn = { id: randomUUID(), personId: person.id, refreshToken: newToken(), usedTokens: [] }
  state.signIns.push(entry)
  return createSession(state, entry, lifeSeconds)
}

/**
 * Exchanges the latest refresh token of a sign-in for a new session. Returns null for any other token. A token that was
 * exchanged before may be stolen, so its sign-in ends.
 */
export function refreshSession(state: AccountState, token: unknown, lifeSeconds: number): Session | null {
  const entry = state.signIns.find(({ refreshToken }) => refreshToken === token)
  if (!entry) {
    state.signIns = state.signIns.filter(({ usedTokens }) => !usedTokens.includes(String(token)))
    return null
  }
  // The old token must be recorded before it is overwritten. Otherwise, a second use of it would
  // look like an unknown token and the sign-in would continue.
  entry.usedTokens.push(entry.refreshToken)
  entry.refreshToken = newToken()
  return createSession(state, entry, lifeSeconds)
}

export function findSignIn(
  state: AccountState,
  authorizationHeader = '',
): { person: Person; signIn: SignIn } | null {
  const token = /\bBearer ([\w.-]+)$/.exec(authorizationHeader)?.[1]
  const [header, payload, signature] = token?.split('.') ?? []
  // The signature is compared before the payload is parsed, so `JSON.parse` only sees text that
  // was signed with the secret of this state. A missing header ends here too, because `payload` is
  // then undefined.
  if (!payload || signature !== sign(`${header}.${payload}`, state)) return null
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString()) as { sid: string; exp: number }
  const entry = state.signIns.find(({ id }) => id === claims.sid)
  const person = state.people.find(({ id }) => id === entry?.personId)
  return entry && person && claims.exp * 1000 > Date.now() ? { person, signIn: entry } : null
}

const newToken = () => randomBytes(24).toString('base64url')

function createSession(state: AccountState, entry: SignIn, lifeSeconds: number): Session {
  const now = Date.now() / 1000
  // The random `jti` makes two access tokens differ even if they are created for one sign-in at
  // the same moment.
  const claims = {
    sub: entry.personId,
    sid: entry.id,
    jti: newToken(),
    iat: Math.floor(now),
    exp: now + lifeSeconds,
  }
  const text = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
  return {
    access_token: `${text}.${sign(text, state)}`,
    refresh_token: entry.refreshToken,
    token_type: 'bearer',
    expires_in: lifeSeconds,
  }
}

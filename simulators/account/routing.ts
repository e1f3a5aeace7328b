import type { Answer, Received } from '../web/server'
import type { PaintingFiles } from './aiArt/paintingFiles'
import type { AccountState, Fields, Person, SignIn } from './state'
import type { Trouble } from './trouble'

/** Settings that a test may change while the server runs. */
export interface Behaviour {
  /** How long an access token lives. */
  tokenLifeSeconds: number
  /** Whether a new account waits for its confirmation link before it gets a session. */
  signUpNeedsLink: boolean
  /** Google and Apple ask on a page; with an answer here they redirect at once. */
  providerAnswer: 'ask' | 'refuse' | { email: string }
  /** The shortest and the longest time that a search for art takes. */
  searchTakesMs: [number, number]
  painting: {
    takesMs: number
    outcome: 'fine' | 'refused' | 'not saved' | 'not offered'
  }
}

export interface Call {
  request: Received
  /** The parts of the path that a route names with a colon. */
  params: Record<string, string>
  /** The body, when it is an object; else an empty one. */
  body: Fields
  state: AccountState
  behaviour: Behaviour
  /** The address that the caller used, without a slash at the end. */
  origin: string
  /** Where pictures come from. */
  artOrigin: string
  /** Ports on which the application may wait for a sign-in. */
  callbackPorts: readonly number[]
  /** The text by which the desktop application makes itself known. */
  identity: string
  trouble: Trouble
  paintings: PaintingFiles
  /** The picture that an address of any host means. */
  showPicture(address: URL): Promise<Answer>
  person: Person | null
  signIn: SignIn | null
}

/** Answers the body of a 200, or throws a `Refusal`. */
export type Route = (call: Call) => unknown
export type Routes = Record<string, Route>

export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly details: Fields = {},
  ) {
    super(message)
  }
}

/** An answer that isn't a plain 200 with JSON. */
export class Reply {
  constructor(readonly answer: Answer) {}
}

/** These routes are for people who are signed in; anybody else gets 401. */
export function signedIn(routes: Record<string, (person: Person, call: Call) => unknown>): Routes {
  return Object.fromEntries(
    Object.entries(routes).map(([name, route]) => [
      name,
      (call: Call) => {
        if (!call.person) throw new Refusal(401, 'Invalid or expired token')
        return route(call.person, call)
      },
    ]),
  )
}

export type Router = (method: string, path: string) => { route: Route; params: Record<string, string> } | null

export function makeRouter(routes: Routes): Router {
  const compiled = Object.entries(routes).map(([name, route]) => {
    const [method, path = ''] = name.split(' ')
    return { method, route, form: new RegExp(`^${path.replace(/:(\w+)/g, '(?<$1>[^/]+)')}$`) }
  })
  return (method, path) => {
    for (const { method: own, form, route } of compiled) {
      const match = own === method ? form.exec(path) : null
      if (!match) continue
      const params = Object.entries(match.groups ?? {}).map(([name, part]) => [
        name,
        decodeURIComponent(part),
      ])
      return { route, params: Object.fromEntries(params) as Record<string, string> }
    }
    return null
  }
}

export const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const fieldsOf = (value: unknown): Fields => (isFields(value) ? value : {})

export const listOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isFields) : [])

/** A text or number as text; null for anything else and for an empty text. */
export const textOf = (value: unknown): string | null =>
  (typeof value === 'string' && value !== '') || typeof value === 'number' ? String(value) : null

import type { Answer, ReceivedRequest } from '../web/webServer'
import type { PaintingFiles } from './aiArt/paintingFiles'
import type { AccountState, JsonObject, Person, SignIn } from './accountState'
import type { SourceFaults } from './sourceFaults'

/** Settings that tests and the control page change while the server is running. */
export interface Behaviour {
  tokenLifeSeconds: number
  /** True if a new account gets a session only after its owner has opened the confirmation link. */
  signUpNeedsLink: boolean
  /**
   * How a sign-in with Google or Apple ends. "ask" shows a page on which the user chooses an account. With an object,
   * the person with this email address is signed in without a page.
   */
  providerAnswer: 'ask' | 'refuse' | { email: string }
  /** The shortest and the longest duration of a search for art. */
  searchTakesMs: [number, number]
  painting: {
    takesMs: number
    outcome: 'fine' | 'refused' | 'not saved' | 'not offered'
  }
}

export interface RouteCall {
  request: ReceivedRequest
  /**
   * The values of the path's variable parts. For example, `id` is "7" if the route is "/community/:id" and the path is
   * "/community/7".
   */
  params: Record<string, string>
  /** The body if it is an object, otherwise an empty object. */
  body: JsonObject
  state: AccountState
  behaviour: Behaviour
  /** The server's address as the caller used it, without a slash at the end. */
  origin: string
  /** The ports on which the application can wait for the result of a sign-in. */
  callbackPorts: readonly number[]
  /**
   * The reports that installations send by themselves ("heartbeats") must have an `Authorization` header that begins
   * with this text.
   */
  identity: string
  /** The password for the pages in `allowOnlySameOriginWithPagePassword`, or false for none. */
  pagePassword: string | false
  sourceFaults: SourceFaults
  paintings: PaintingFiles
  /**
   * Answers with the picture that has this address, or with a redirect to the picture. Ignores the host in the address.
   */
  showPicture(address: URL): Promise<Answer>
  person: Person | null
  signIn: SignIn | null
}

/**
 * Returns the body of a 200 answer, or a `CustomResponse` for other answers. Throws an `HttpError` to answer with an
 * error.
 */
export type Route = (call: RouteCall) => unknown
export type Routes = Record<string, Route>

export class HttpError extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly details: JsonObject = {},
  ) {
    super(message)
  }
}

/** An answer with a status other than 200, with its own headers, or with a body that isn't JSON. */
export class CustomResponse {
  constructor(readonly answer: Answer) {}
}

/** Makes routes answer with 401 unless the caller is signed in. The routes get the signed-in person as an argument. */
export function withRequiredSignIn(
  routes: Record<string, (person: Person, call: RouteCall) => unknown>,
): Routes {
  return Object.fromEntries(
    Object.entries(routes).map(([name, route]) => [
      name,
      (call: RouteCall) => {
        if (!call.person) throw new HttpError(401, 'Invalid or expired token')
        return route(call.person, call)
      },
    ]),
  )
}

/**
 * Protects pages that people open in a browser. Other websites can't read these pages or send forms to them, and the
 * browser asks for the password if the server has one.
 */
export const allowOnlySameOriginWithPagePassword = (routes: Routes): Routes =>
  Object.fromEntries(
    Object.entries(routes).map(([name, route]) => [
      name,
      (call: RouteCall) => {
        const { host = '', origin, authorization = '' } = call.request.headers
        const isOwn =
          /^(127\.0\.0\.1|localhost):\d+$/.test(host) && [undefined, `http://${host}`].includes(origin)
        if (!isOwn) throw new HttpError(403, 'This page is only for people')
        const [, password] = Buffer.from(authorization.replace('Basic ', ''), 'base64').toString().split(':')
        if (!call.pagePassword || password === call.pagePassword) return route(call)
        const headers = { 'WWW-Authenticate': 'Basic realm="Simulated account server"' }
        return new CustomResponse({
          status: 401,
          headers,
          body: 'Orvella shows the password in its terminal.',
        })
      },
    ]),
  )

/** Reads a number from the address of a request. Returns `fallback` if the number is missing, invalid or 0. */
export const numberInQuery = ({ request }: RouteCall, name: string, fallback: number): number =>
  Number(request.query.get(name)) || fallback

export type Router = (method: string, path: string) => { route: Route; params: Record<string, string> } | null

export function createRouteFinder(routes: Routes): Router {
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

import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import {
  readableByPages,
  startWebServer,
  type Answer,
  type ReceivedRequest,
  type WebServer,
} from '../web/webServer'
import { PaintingFiles } from './aiArt/paintingFiles'
import { createRouteFinder, HttpError, CustomResponse, type Behaviour } from './routing'
import { objectOrEmpty } from './jsonFields'
import { aiArtRoutes } from './routes/aiArt'
import { catalogueRoutes } from './routes/artCatalogue'
import { featuredCollectionRoutes } from './routes/featuredCollections'
import { collectionRoutes } from './routes/collections'
import { communityRoutes } from './routes/community'
import { controlPageRoutes } from './routes/controlPage'
import { automationRoutes } from './routes/automations'
import { tvArtRoutes } from './routes/tvArt'
import { tvRoutes } from './routes/tvs'
import { wallRoutes } from './routes/walls'
import { pictureRoutes } from './routes/pictures'
import { reportRoutes } from './routes/reports'
import { signInRoutes } from './routes/signIn'
import { webPageRoutes } from './routes/webPages'
import { createInitialState, type InitialAccount } from './initialState'
import type { AccountState, Person } from './accountState'
import { findSignIn } from './sessions'
import { SourceFaults } from './sourceFaults'
import { createPictureAnswer } from '../art/artServer'

export interface AccountServerOptions {
  /** The file that stores the state between runs. Without it, the state is only in memory. */
  file?: string
  /** The people who have an account from the start. Ignored if `file` has the state of an earlier run. */
  people?: InitialAccount[]
  /**
   * The server to which requests for the art sources' pictures are redirected. Browsers open only few connections to
   * each server, so slow pictures from the account server would delay its other answers. Without this option, the
   * account server delivers these pictures itself.
   */
  art?: WebServer
  /** The ports on which the application can wait for the result of a Google or Apple sign-in. */
  callbackPorts?: number[]
  /**
   * The reports that installations send by themselves ("heartbeats") must have an `Authorization` header that begins
   * with this text.
   */
  identity?: string
  /**
   * The password for the control page and for the pages that simulate Google's and Apple's sign-in, or false for none.
   * These pages give access to all accounts, so they need a password while Orvella controls real TVs.
   */
  pagePassword?: string | false
  behaviour?: Partial<Behaviour>
}

export interface AccountServer extends WebServer {
  /** The server follows changes of these settings while it is running. */
  readonly behaviour: Behaviour
  readonly state: AccountState
  /**
   * The stored data of a person. Tests change this object to simulate another device of the person. Throws if nobody
   * has this email address.
   */
  person(email: string): Person
}

const router = createRouteFinder({
  ...controlPageRoutes,
  ...signInRoutes,
  ...tvRoutes,
  ...tvArtRoutes,
  ...automationRoutes,
  ...wallRoutes,
  ...collectionRoutes,
  ...communityRoutes,
  ...catalogueRoutes,
  ...featuredCollectionRoutes,
  ...reportRoutes,
  ...pictureRoutes,
  ...webPageRoutes,
  ...aiArtRoutes,
})

/** Simulates the account server, with accounts, collections, art searches and AI art. */
export async function startAccountServer(options: AccountServerOptions = {}): Promise<AccountServer> {
  const { file, callbackPorts = [17834], identity = 'orvella-desktop', pagePassword = false } = options
  const saved = file && existsSync(file) ? readFileSync(file, 'utf8') : null
  const behaviour: Behaviour = {
    tokenLifeSeconds: 3600,
    signUpNeedsLink: false,
    providerAnswer: 'ask',
    searchTakesMs: [0, 0],
    painting: { takesMs: 0, outcome: 'fine' },
    ...options.behaviour,
  }

  const paintings = new PaintingFiles(file ? join(dirname(file), 'paintings') : null)

  const showPicture = async (address: URL): Promise<Answer> =>
    options.art
      ? {
          status: 302,
          headers: { ...readableByPages, Location: options.art.origin + address.pathname + address.search },
        }
      : createPictureAnswer(address)

  const answer = async (request: ReceivedRequest): Promise<Answer> => {
    const found = router(request.method, request.path)
    if (!found) {
      if (request.path.startsWith('/api/')) return { status: 404, body: { error: 'Not found' } }
      return showPicture(new URL(`${request.path}?${request.query.toString()}`, server.origin))
    }
    const known = findSignIn(state, request.headers.authorization)
    try {
      const body = await found.route({
        request,
        params: found.params,
        body: objectOrEmpty(request.json),
        state,
        behaviour,
        origin: `http://${request.headers.host}`,
        callbackPorts,
        identity,
        pagePassword,
        sourceFaults,
        paintings,
        showPicture,
        person: known?.person ?? null,
        signIn: known?.signIn ?? null,
      })
      if (request.method !== 'GET') save()
      return body instanceof CustomResponse ? body.answer : { body }
    } catch (error) {
      if (!(error instanceof HttpError)) throw error
      return { status: error.status, body: { error: error.message, ...error.details } }
    }
  }

  // Uses the port of the last run again if possible, because the application has stored addresses that contain it.
  const lastPort = saved ? (JSON.parse(saved) as { port: number }).port : 0
  const server = await startWebServer(answer, lastPort).catch((error: unknown) => {
    if (!lastPort) throw error
    return startWebServer(answer)
  })
  const sourceFaults = new SourceFaults(server, options.art ?? server)
  const state = saved
    ? (JSON.parse(replacePort(saved, lastPort, server.port)) as { state: AccountState }).state
    : createInitialState(options.people ?? [], server.origin)

  function save(): void {
    if (!file) return
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(`${file}.part`, JSON.stringify({ port: server.port, state }))
    renameSync(`${file}.part`, file)
  }

  return {
    ...server,
    behaviour,
    state,
    person(email) {
      const person = state.people.find((one) => one.email === email)
      if (!person) throw new Error(`Nobody has the address ${email}`)
      return person
    },
    close() {
      save()
      return server.close()
    },
  }
}

const replacePort = (text: string, from: number, to: number) =>
  text
    .replaceAll(`127.0.0.1:${from}`, `127.0.0.1:${to}`)
    .replaceAll(`127.0.0.1%3A${from}`, `127.0.0.1%3A${to}`)

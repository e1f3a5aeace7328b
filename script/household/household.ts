import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { startAccountServer, type AccountServer } from '../../simulators/account/accountServer'
import { startWebServer, type WebServer } from '../../simulators/web/webServer'
import { Computer, type StoreState } from './computer'

export const people = ['ada', 'bea'].map((name) => ({
  email: `${name}@home.example`,
  password: `secret of ${name}`,
}))

/**
 * Whether a collection or picture must exist at the end. With "open", it may exist or not, for example after a change
 * that failed.
 */
export type ExpectedState = 'there' | 'open' | 'gone'

export interface Collection {
  name: string
  /** The email address of the user who created the collection. Null for a guest. */
  owner: string | null
  expected: ExpectedState
}

export interface Picture {
  /** The picture's id in the art catalogue, or the title of a user's own photo. */
  id: string
  collection: Collection
  /**
   * The computer that has the picture's file. Null for an uncropped catalogue picture: any computer can download it
   * again.
   */
  computer: Computer | null
  expected: ExpectedState
}

/** Two computers, an account server and a museum's server, and a record of everything that people did with them. */
export class Household {
  readonly collections: Collection[] = []
  readonly pictures: Picture[] = []
  readonly tvs: { ip: string; owner: string }[] = []
  /** Everything that went wrong, such as a lost picture. */
  readonly problems: string[] = []
  readonly log: string[] = []
  private lastNumber = 0

  private constructor(
    private readonly folder: string,
    readonly server: AccountServer,
    readonly museum: WebServer,
    readonly computers: [Computer, Computer],
  ) {}

  /**
   * Starts the servers. The computers have to be started separately, so that `close` can end them if one of them
   * doesn't start.
   */
  static async create(): Promise<Household> {
    const folder = mkdtempSync(join(tmpdir(), 'household-'))
    const server = await startAccountServer({ people })
    const painting = await sharp({ create: { width: 96, height: 54, channels: 3, background: '#a63' } })
      .jpeg()
      .toBuffer()
    const museum = await startWebServer(() => ({ body: painting }))
    const computer = (name: string) => new Computer(join(folder, name), server.origin)
    return new Household(folder, server, museum, [computer('desktop'), computer('laptop')])
  }

  async close(): Promise<void> {
    await Promise.all(this.computers.map((computer) => computer.close().catch(() => {})))
    await Promise.all([this.server.close(), this.museum.close()])
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 })
  }

  /** A number for the name of a new collection, picture or TV. */
  nextNumber(): number {
    return (this.lastNumber += 1)
  }

  /**
   * Waits for a change of a collection or picture, and records whether it must exist afterwards. Doesn't throw if the
   * change fails; the collection or picture is then "open".
   */
  async recordChange(
    subject: Collection | Picture,
    expected: ExpectedState,
    change: Promise<unknown>,
  ): Promise<void> {
    subject.expected = 'open'
    const what = 'id' in subject ? `${subject.id} of ${subject.collection.name}` : subject.name
    this.log.push(`${what} is to be ${expected}`)
    await change.then(
      () => (subject.expected = expected),
      (error: Error) => this.log.push(`${what}: ${error.message.split('\n')[0]}`),
    )
    this.log.push(`${what} is ${subject.expected}`)
  }

  /**
   * Reports collections that a computer must not show to its user: those of other users. The user's own collections and
   * those of guests are fine.
   */
  reportForeignCollections(seen: StoreState, computer: Computer): void {
    const allowed = ['Downloads', 'guest', nameFromEmail(seen.user)]
    for (const { name } of seen.collections)
      if (!allowed.includes(name.split(' ')[0]!))
        this.problems.push(`The ${computer.name} shows ${nameFromEmail(seen.user)} ${name}`)
  }
}

/**
 * Returns "ada" for "ada@home.example", and "guest" without an address. The names of all collections that this user
 * creates begin with this word.
 */
export const nameFromEmail = (email: string | null) => email?.split('@')[0] ?? 'guest'

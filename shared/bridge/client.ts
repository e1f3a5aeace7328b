import { bridgeGroups, secondNames } from '../bridge'
import type { HostBridge } from '../bridge'
import type { Connection, Listener } from './connection'
import { userMessage } from './failures'
import type { Member, MemberKind, TransportEvent } from './members'
import { pathFinder } from './heldFiles'
import { answerStorageQuestions } from './pageStorage'
import { signInEvents } from './signInEvents'
import { tvMessages } from './tvMessages'

/** What the page learns of its host before its first line runs. */
export type PageValues = Pick<HostBridge, 'flags' | 'isMAS' | 'isWindowsStore' | 'isStoreBuild'>

export type ServedPageValues = PageValues & {
  /** Another one at each start of the host. */
  run: string
  accountServer: string
  /** Where the photo service keeps its pictures, without a slash at the end. */
  photoService: string
  /** How the application makes itself known to the account server while nobody is signed in. */
  applicationIdentity: string
  /** Where people write to for help. */
  supportAddress: string
  /** In the words of the system, such as "darwin". */
  platform: string
  /** The user's own folder. */
  homeFolder: string
  /** The page leaves room for them. */
  windowButtonsInside: boolean
}

type AnyMember = Member<MemberKind, unknown>

/** The page's `hostBridge`: every member of the contract as a function over one connection. */
export function createBridgeClient(connection: Connection, values: PageValues): HostBridge {
  const groups: Record<string, Record<string, unknown>> = {}
  for (const [group, members] of Object.entries<Record<string, AnyMember>>(bridgeGroups)) {
    groups[group] = Object.fromEntries(
      Object.entries(members).map(([key, { kind }]) => [key, pageSide(connection, `${group}.${key}`, kind)]),
    )
  }
  for (const [group, names] of Object.entries(secondNames)) {
    for (const [second, first] of Object.entries(names)) groups[group]![second] = groups[group]![first]
  }
  Object.assign(groups.auth!, signInEvents(connection))
  const { onMessage } = groups.tvConnection as { onMessage(callback: Listener): () => void }
  Object.assign(groups.tvConnection!, tvMessages(connection, onMessage))
  answerStorageQuestions(connection)
  return { ...groups, ...values, getPathForFile: pathFinder(connection) } as unknown as HostBridge
}

function pageSide(connection: Connection, name: string, kind: MemberKind): unknown {
  switch (kind) {
    case 'request':
      return (...args: unknown[]) =>
        connection.ask(name, args).catch((error: unknown) => {
          throw userMessage(name, error)
        })
    case 'synchronous':
      return (...args: unknown[]) => connection.askBlocking(name, args)
    case 'oneway':
      return (...args: unknown[]) => connection.tell(name, args)
    case 'event':
      return (callback: Listener) => connection.listen(name, callback)
    case 'raw-event':
      return (callback: Listener) => connection.listen(name, withEvent(name, callback))
    case 'lasting-raw-event':
      return (callback: Listener) => void connection.listen(name, withEvent(name, callback))
    case 'remover':
    case 'value':
    case 'local':
      return undefined
  }
}

function withEvent(name: string, callback: Listener): Listener {
  return (...payload) => callback({ type: name } satisfies TransportEvent, ...payload)
}

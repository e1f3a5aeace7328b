import { bridgeGroups, earlierMemberNames } from '../bridge'
import type { HostBridge, PageValues } from '../bridge'
import type { HostConnection, Listener } from './pageConnection'
import { rewordAutomationOrSignInError } from './failures'
import type { AppSettings } from './settings'
import type { Member, MemberKind, TransportEvent } from './declareMembers'
import { createGetPathForFile } from './filePaths'
import { createSignInEvents } from './signInEvents'

export type ServedPageValues = PageValues & {
  /** An id that changes with each start of the host. */
  run: string
  accountServer: string
  /** The address from which Unsplash's pictures are loaded, without a slash at the end. */
  photoService: string
  /** How the application identifies itself to the account server while no user is signed in. */
  applicationIdentity: string
  supportAddress: string
  /** The settings at the time when the page was loaded. With them, its first screen needn't wait for the host. */
  savedSettings: AppSettings
  /** The operating system, by its name in Node.js, such as "darwin". */
  platform: string
  homeFolder: string
  /** True if the system draws the window's buttons over the page, which then leaves room for them. */
  windowButtonsInside: boolean
  /** False if the page is open in the user's own browser, because the computer has no display. */
  hasDisplay: boolean
}

type AnyMember = Member<MemberKind, unknown>

/** Creates the page's `hostBridge`, with a function for each request and event. All of them use the same connection. */
export function createBridgeClient(connection: HostConnection, values: PageValues): HostBridge {
  const groups: Record<string, Record<string, unknown>> = {}
  for (const [group, members] of Object.entries<Record<string, AnyMember>>(bridgeGroups)) {
    groups[group] = Object.fromEntries(
      Object.entries(members).map(([key, { kind }]) => [
        key,
        createMember(connection, `${group}.${key}`, kind),
      ]),
    )
  }
  for (const [group, names] of Object.entries(earlierMemberNames)) {
    for (const [earlier, current] of Object.entries(names)) groups[group]![earlier] = groups[group]![current]
  }
  Object.assign(groups.auth!, createSignInEvents(connection))
  return { ...groups, ...values, getPathForFile: createGetPathForFile(connection) } as unknown as HostBridge
}

function createMember(connection: HostConnection, name: string, kind: MemberKind): unknown {
  switch (kind) {
    case 'request':
      return (...args: unknown[]) =>
        connection.ask(name, args).catch((error: unknown) => {
          throw rewordAutomationOrSignInError(name, error)
        })
    case 'synchronous':
      return (...args: unknown[]) => connection.askBlocking(name, args)
    case 'oneway':
      return (...args: unknown[]) => connection.tell(name, args)
    case 'event':
      return (callback: Listener) => connection.listen(name, callback)
    case 'raw-event':
      return (callback: Listener) => connection.listen(name, withEventAsFirstArgument(name, callback))
    case 'unremovable-raw-event':
      return (callback: Listener) => void connection.listen(name, withEventAsFirstArgument(name, callback))
    case 'remover':
      return undefined
  }
}

function withEventAsFirstArgument(name: string, callback: Listener): Listener {
  return (...payload) => callback({ type: name } satisfies TransportEvent, ...payload)
}

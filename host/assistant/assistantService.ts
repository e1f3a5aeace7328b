import { existsSync } from 'node:fs'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import type { AssistantLaunch, AssistantStatus } from '../../shared/bridge/assistant'
import type { SceneItemSource } from '../../shared/bridge/scenesAndWalls'
import { largestNonThumbnailUrlOf } from '../../shared/artwork/artworkReaders'
import type { JsonObject } from '../../shared/jsonObject'
import { messageOf } from '../../shared/messageOf'
import { defaultDataFolder } from '../dataFolder'
import type { Host } from '../host'
import { makeTvFileFromSource } from '../scenes/sceneSources'
import { AssistantTv } from './assistantTv'
import { claudeDesktopExtensionState, readExtensionStateFromDisk } from './claudeExtensionState'
import { AssistantControlServer } from './controlServer'
import { installLauncher } from './launcher'
import { socketPathFor } from './socketPath'
import { createThumbnailMaker } from './previewThumbnails'
import { ToolError } from './toolError'
import { ArtCatalogueClient } from './tools/artCatalogueClient'
import type { Invoke, ToolContext } from './tools/toolContext'
import { KnownArtworks } from './tools/knownArtworks'
import { createToolHandlers } from './tools/toolHandlers'

const EXTENSION_FILE = 'orvella.mcpb'

/** Connects AI apps: starts the server for them, installs the launcher of their adapter, and reports their state. */
export class AssistantService {
  assistantControlServer: AssistantControlServer | null = null
  private launch: AssistantLaunch | null = null

  /** Also updates the launcher, so that AI apps start the adapter of this version. */
  startAssistantControlServer(host: Host): void {
    const { desktop, configuration, pushes } = host
    const server = new AssistantControlServer({
      userDataDir: desktop.paths.userData,
      appVersion: desktop.version,
      socketPath: socketPathFor({
        platform: process.platform,
        // On Linux, all users share the system's temp folder, so the user's own runtime folder is preferred.
        tempDir: (process.platform === 'linux' && process.env.XDG_RUNTIME_DIR) || desktop.paths.systemTemp,
        login: loginName(),
        developmentMode: configuration.developmentMode,
        ownDataFolder: ownDataFolder(host),
      }),
      handlers: createToolHandlers(createToolContext(host)),
      onActivity: (activity) => pushes.toAllWindows('assistant.onActivity', activity),
    })
    this.assistantControlServer = server
    server.start()
    this.getAssistantAdapterLaunch(host)
  }

  stop(): void {
    this.assistantControlServer?.stop()
  }

  getAssistantStatus(host: Pick<Host, 'configuration' | 'desktop'>): AssistantStatus {
    const status = this.assistantControlServer?.getStatus()
    const { platform, paths } = host.desktop
    return {
      ...status,
      launch: this.getAssistantAdapterLaunch(host),
      claudeDesktop: claudeDesktopExtensionState({
        disk: readExtensionStateFromDisk({ platform, home: paths.home, env: process.env }),
        liveClients: status?.connections ?? [],
        outdatedClients: status?.outdatedConnections ?? [],
      }),
    } as AssistantStatus
  }

  /** Opens Orvella's extension in Claude Desktop, which then asks the user whether to install it. */
  async openClaudeDesktopExtension(
    host: Pick<Host, 'configuration' | 'desktop'>,
  ): Promise<{ ok: true } | { ok: false; error: string }> {
    const { desktop } = host
    // The extension only looks for Orvella in the default data folder.
    if (ownDataFolder(host)) {
      const error =
        "Claude Desktop can't reach a simulated home. Start Orvella with --lan, then install the extension."
      return { ok: false, error }
    }
    const file = join(desktop.paths.app, EXTENSION_FILE)
    if (!existsSync(file)) {
      return { ok: false, error: 'The Claude Desktop extension is missing from this build.' }
    }
    const problem = await desktop.openPath(file).catch(messageOf)
    return problem
      ? { ok: false, error: "Couldn't open Claude Desktop. Make sure it's installed, then try again." }
      : { ok: true }
  }

  private getAssistantAdapterLaunch(host: Pick<Host, 'configuration' | 'desktop'>): AssistantLaunch {
    return (this.launch ??= installLauncherIfPossible(host))
  }
}

/** The data folder, or null if it is the default one. A simulated home has its own folder, for example. */
function ownDataFolder({ desktop, configuration }: Pick<Host, 'configuration' | 'desktop'>): string | null {
  const { userData } = desktop.paths
  return userData === defaultDataFolder(configuration) ? null : userData
}

function installLauncherIfPossible(host: Pick<Host, 'configuration' | 'desktop'>): AssistantLaunch {
  const { desktop, configuration } = host
  const { executable, app, userData } = desktop.paths
  const adapterPath = join(app, 'adapter.cjs')
  const folder = ownDataFolder(host)
  const env = {
    ...(configuration.developmentMode && { ORVELLA_DEV: '1' }),
    ...(folder && { ORVELLA_DATA: folder }),
    // Without this variable, the adapter wouldn't find the data folder. AI apps pass on only a few environment
    // variables by themselves.
    ...(!folder && process.env.XDG_CONFIG_HOME && { XDG_CONFIG_HOME: process.env.XDG_CONFIG_HOME }),
  }
  const direct = { command: executable, args: [adapterPath], env }
  // The Mac App Store build has its data folder in a sandbox, and other programs can't start a launcher there.
  if (desktop.buildKind === 'mac-app-store') return direct
  try {
    const { platform } = desktop
    return installLauncher({ dataDir: userData, execPath: executable, adapterPath, env, platform })
  } catch (error) {
    console.warn(`[Assistant] couldn't write the launcher, using the app directly: ${messageOf(error)}`)
    return direct
  }
}

function loginName(): string {
  try {
    return userInfo().username
  } catch {
    return ''
  }
}

/** @internal */
export function createToolContext(host: Host): ToolContext {
  const { handlers, windows, mainWindowRequests, configuration, desktop, images } = host
  const { tvFiles, tvConnections, settings, artChoices, pieceActions } = host
  const invoke = (name: string, ...args: unknown[]) =>
    handlers.call(name, { page: windows.mainWindow?.page ?? null, fromAssistant: true }, args)
  return {
    invoke: invoke as unknown as Invoke,
    async askWindow<Answer>(op: string, args?: JsonObject) {
      try {
        return (await mainWindowRequests.ask(op, args)) as Answer
      } catch (error) {
        throw new ToolError(messageOf(error))
      }
    },
    tv: new AssistantTv(host),
    tvConnections,
    settings,
    artChoices,
    pieceActions,
    account: new ArtCatalogueClient(configuration),
    known: new KnownArtworks(),
    makeThumbnail: createThumbnailMaker(images, configuration.contact),
    contact: configuration.contact,
    tvFiles,
    makeForTv(artwork, tv) {
      const { localPath, title = null, recipe = null } = artwork
      const shared = { title, recipe, artwork }
      const source: SceneItemSource = localPath
        ? { kind: 'local', localPath, ...shared }
        : { kind: 'remote', url: largestNonThumbnailUrlOf(artwork) ?? '', ...shared }
      return makeTvFileFromSource(host, source, tv)
    },
    imageTempDir: join(desktop.paths.temp, 'orvella-agent-images'),
  }
}

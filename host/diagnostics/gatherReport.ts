import { hostname } from 'node:os'
import type { LanInterface } from '../../platform/lan'
import type { ReportRequest } from '../../shared/bridge/application'
import type { SlideshowStatus } from '../../shared/bridge/tv'
import { tvNameOrNull } from '../../shared/tvName'
import type { Host } from '../host'
import { isMacAppStore, isStoreBuild } from '../desktop/storeBuild'
import { getCandidateSubnets } from '../tv/finding/candidateSubnets'
import type { TvConnection } from '../tv/connection/tvConnection'
import { buildKeyFindings } from './keyFindings'
import { readAppErrors, readTvErrors } from './recentErrors'
import { listSyncsForReport, listAutomationRunsForReport } from './recentSyncsAndRuns'
import type { MultiTvSnapshot } from './multiTvDiagnostics'

export type ReportSources = Pick<
  Host,
  | 'desktop'
  | 'lan'
  | 'settings'
  | 'library'
  | 'scheduler'
  | 'installation'
  | 'breadcrumbs'
  | 'errorLog'
  | 'tvServices'
>

export interface ReportOptions extends ReportRequest {
  /** Whether to also load the TV's list of art and two thumbnails, which takes several seconds. */
  includeHeavyDiagnostics: boolean
}

export type ReportFacts = Awaited<ReturnType<typeof gatherFacts>>
export type DiagnosticReport = ReportFacts & { keyFindings: string[] }

export async function gatherReport(
  sources: ReportSources,
  connection: TvConnection | null,
  multiTv: MultiTvSnapshot | null,
  options: ReportOptions,
): Promise<DiagnosticReport> {
  const facts = await gatherFacts(sources, connection, multiTv, options)
  return { ...facts, keyFindings: buildKeyFindings(facts) }
}

async function gatherFacts(
  sources: ReportSources,
  connection: TvConnection | null,
  multiTv: MultiTvSnapshot | null,
  { email, autoReconnect, includeHeavyDiagnostics }: ReportOptions,
) {
  const { desktop, lan, errorLog, breadcrumbs } = sources
  const tv = connection?.currentTv ?? null
  // Asks the TV before the error logs are read, so that the report also contains errors of these requests.
  const info = await connection?.diagnostics.gatherDiagnosticInfo({ includeHeavyDiagnostics })
  const [savedTvs, collectionSyncs, schedulerRuns] = await Promise.all([
    orEmpty(gatherSavedTvs(sources, tv?.ip)),
    orEmpty(sources.library.listTvSyncStatuses().then(listSyncsForReport)),
    orEmpty(sources.scheduler.getAutomations().then(listAutomationRunsForReport)),
  ])
  return {
    multiTv,
    reportTimestamp: new Date().toISOString(),
    debugModeEnabled: includeHeavyDiagnostics,
    device: {
      platform: desktop.platform,
      arch: process.arch,
      nodeVersion: process.version,
      hostname: hostname(),
      appVersion: desktop.version,
      packaged: desktop.buildKind !== 'source',
      isMAS: isMacAppStore(desktop),
      isStoreBuild: isStoreBuild(desktop),
      distributionChannel: sources.installation.getInfo().distributionChannel,
    },
    tv: tv && {
      name: tv.name ?? null,
      ip: tv.ip,
      modelName: info?.tvDeviceInfo?.modelName || tv.modelName || null,
      firmwareVersion: info?.tvDeviceInfo?.firmwareVersion,
    },
    connection: {
      currentState: info?.currentConnectionState ?? 'disconnected',
      autoReconnectEnabled: autoReconnect ?? false,
      httpConnectivity: info?.httpConnectivity ?? null,
      websocket: info?.websocket ?? null,
      authorizationPromptState: info?.authorizationPromptState ?? null,
      isUsingStoredToken: info?.isUsingStoredToken ?? null,
    },
    network: subnetsOfTvAndComputer(lan.interfaces(), tv?.ip),
    artDiagnostics: {
      apiVersion: info?.apiVersion ?? null,
      apiVersionError: info?.apiVersionError ?? null,
      apiVersionAssumed: info?.apiVersionAssumed === true,
      artCapabilities: info?.artCapabilities ?? null,
      currentArt: info?.currentArt ?? null,
      currentArtError: info?.currentArtError ?? null,
      liveSlideshowStatus: (info?.liveSlideshowStatus ?? null) as SlideshowStatus | null,
      liveSlideshowStatusError: info?.liveSlideshowStatusError ?? null,
      artListSummary: info?.artListSummary ?? null,
      thumbnailProbeTargets: info?.thumbnailProbeTargets ?? [],
      thumbnailProbeResults: info?.thumbnailProbeResults ?? [],
      thumbnailProbeError: info?.thumbnailProbeError ?? null,
      cachedArtSettings: info?.cachedArtSettings ?? null,
      recentSlideshowDiagnostics: info?.recentSlideshowDiagnostics ?? [],
      recentThumbnailDiagnostics: info?.recentThumbnailDiagnostics ?? [],
      recentUploadDiagnostics: info?.recentUploadDiagnostics ?? [],
      recentWebSocketFrameDiagnostics: info?.recentWebSocketFrameDiagnostics ?? [],
    },
    savedTvs,
    collectionSyncs,
    schedulerRuns,
    recentTvErrors: readTvErrors(errorLog),
    recentAppErrors: readAppErrors(errorLog),
    breadcrumbs: breadcrumbs.getLatestBreadcrumbs(),
    userEmail: email || null,
  }
}

async function gatherSavedTvs({ settings, tvServices }: ReportSources, currentIp: string | undefined) {
  const { selectedTVs, primaryTvKey } = (await settings.getSettings()).tv
  return selectedTVs.map((tv) => ({
    name: tvNameOrNull(tv),
    ip: tv.ip,
    modelName: tv.modelName || null,
    is2024OrNewer: tv._is2024OrNewer ?? null,
    isPrimary: tv.deviceKey === primaryTvKey,
    isCurrent: tv.ip === currentIp,
    hasWakeMac: tvServices.waker.getMac(tv) !== null,
  }))
}

/** Returns an empty list if a part of the report can't be read, so that the other parts can still be sent. */
const orEmpty = <T>(list: Promise<T[]>): Promise<T[]> =>
  list.catch((error: unknown) => {
    console.warn('[Diagnostics] A part of the report is missing:', error)
    return []
  })

/**
 * Compares the TV's network with this computer's. If the computer is in several networks, for example through a VPN,
 * the network that also contains the TV is preferred.
 */
export function subnetsOfTvAndComputer(interfaces: readonly LanInterface[], tvIp: string | undefined) {
  const tvSubnet = subnetOf(tvIp)
  const own = interfaces.filter(({ internal }) => !internal).map(({ address }) => subnetOf(address))
  const [likely] = getCandidateSubnets(interfaces)
  const deviceSubnet = own.find((subnet) => subnet === tvSubnet) ?? likely?.subnet ?? own[0] ?? null
  return {
    deviceSubnet,
    tvSubnet,
    isCrossSubnet: deviceSubnet && tvSubnet ? deviceSubnet !== tvSubnet : null,
  }
}

function subnetOf(ip: string | undefined): string | null {
  const octets = ip?.split('.') ?? []
  return octets.length === 4 ? octets.slice(0, 3).join('.') : null
}

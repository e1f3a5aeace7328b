import { summarizeCurrentArt, summarizeSlideshowStatus } from './artSummaries'
import type { ReportFacts } from './gatherReport'
import { automationHasProblem } from './recentSyncsAndRuns'

type Art = ReportFacts['artDiagnostics']

/** An entry of the TV connection's diagnostics, with the fields that are used here. */
interface Entry {
  phase?: string
  contentId?: string
  requestId?: string
  artUuid?: string
  error?: string
  connectionInfo?: { host?: string | null; port?: number | string }
}

interface Probe {
  success?: boolean
  contentId?: string
  elapsedMs?: number
}

/** Lists the most important facts of a report, one line each, for developers who read many reports. */
export function buildKeyFindings(facts: ReportFacts): string[] {
  const { artDiagnostics: art } = facts
  return [
    connectionFinding(facts),
    subnetFinding(facts),
    promptFinding(facts),
    tvErrorFinding(facts),
    syncFinding(facts),
    runFinding(facts),
    apiFinding(art),
    currentArtFinding(art),
    slideshowFinding(art),
    thumbnailFinding(art),
    uploadFinding(art),
    artListFinding(art),
  ].filter((finding) => finding !== null)
}

function connectionFinding({ connection }: ReportFacts): string {
  const { currentState, httpConnectivity, websocket } = connection
  const http = httpConnectivity?.reachable ?? 'N/A'
  return `Connection: ${currentState} / HTTP ${http} / WebSocket ${websocket?.readyState ?? 'N/A'}`
}

function subnetFinding({ network }: ReportFacts): string | null {
  if (!network.isCrossSubnet) return null
  return `Cross-subnet: device ${network.deviceSubnet ?? '?'} vs TV ${network.tvSubnet ?? '?'}`
}

function promptFinding({ connection }: ReportFacts): string | null {
  const prompt = connection.authorizationPromptState
  return prompt?.waiting ? `TV authorization prompt is waiting (${prompt.phase || 'unknown'})` : null
}

function tvErrorFinding({ recentTvErrors }: ReportFacts): string | null {
  const newest = recentTvErrors.at(-1)
  if (!newest?.errorMessage) return null
  return `Latest TV error: ${newest.errorType || 'error'} — ${newest.errorMessage}`
}

function syncFinding({ collectionSyncs }: ReportFacts): string | null {
  const sync = collectionSyncs.find(
    ({ state, lastError }) => state === 'failed' || state === 'interrupted' || lastError,
  )
  if (!sync) return null
  const tv = sync.tvName || sync.tvKey || 'TV'
  return `Collection sync ${sync.state || 'failed'} on ${tv}: ${sync.lastError || `${sync.failedCount} failed`}`
}

function runFinding({ schedulerRuns }: ReportFacts): string | null {
  const run = schedulerRuns.find(automationHasProblem)
  if (!run) return null
  const status = run.lastRunStatus || 'failed'
  return `Automation "${run.name || run.id}" ${status}: ${run.lastError || 'unknown error'}`
}

function apiFinding({ apiVersion, apiVersionError, apiVersionAssumed }: Art): string | null {
  if (!apiVersion && !apiVersionError) return null
  const assumed = apiVersionAssumed ? " (assumed; TV didn't answer)" : ''
  return `Art Mode API: ${apiVersion || apiVersionError}${assumed}`
}

function currentArtFinding({ currentArt, currentArtError }: Art): string | null {
  if (!currentArt && !currentArtError) return null
  return `Current art: ${currentArt ? summarizeCurrentArt(currentArt) : currentArtError}`
}

function slideshowFinding({
  liveSlideshowStatus: status,
  liveSlideshowStatusError: error,
}: Art): string | null {
  if (error) return `Slideshow status failed: ${error}`
  return status ? `Slideshow status: ${summarizeSlideshowStatus(status)}` : null
}

function thumbnailFinding({ thumbnailProbeResults, recentThumbnailDiagnostics }: Art): string | null {
  const failed = (thumbnailProbeResults as Probe[]).find(({ success }) => success === false)
  if (failed) {
    return `Thumbnail probe failed for ${failed.contentId || 'unknown'} after ${failed.elapsedMs || '?'} ms`
  }
  const newest = recentThumbnailDiagnostics.at(-1) as Entry | undefined
  if (!newest?.phase) return null
  const subject = newest.contentId || newest.requestId || 'thumbnail request'
  return `Latest thumbnail phase: ${newest.phase} (${subject})${newest.error ? ` - ${newest.error}` : ''}`
}

function uploadFinding({ recentUploadDiagnostics }: Art): string | null {
  const newest = recentUploadDiagnostics.at(-1) as Entry | undefined
  if (!newest?.phase) return null
  const { phase, artUuid, contentId, error, connectionInfo } = newest
  const finding = `Latest upload phase: ${phase} (${artUuid || contentId || 'upload'})`
  if (error) return `${finding} - ${error}`
  const { host, port } = connectionInfo ?? {}
  return host && port ? `${finding} via ${host}:${port}` : finding
}

function artListFinding({ artListSummary: list }: Art): string | null {
  if (!list) return null
  const { totalCount, uniqueContentCount, duplicateContentCount, myPhotosCount, samsungArtCount } = list
  return duplicateContentCount > 0
    ? `Art library: ${totalCount} raw / ${uniqueContentCount} unique (${duplicateContentCount} duplicates)`
    : `Art library: ${totalCount} items (${myPhotosCount} My Photos / ${samsungArtCount} Samsung)`
}

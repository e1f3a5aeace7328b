import { summarizeCurrentArt, summarizeSlideshowStatus } from './artSummaries'
import type { DiagnosticReport } from './gatherReport'
import { formatMultiTvLines } from './formatMultiTvLines'

interface Text {
  type: 'mrkdwn' | 'plain_text'
  text: string
}

export type Block =
  | { type: 'header'; text: Text }
  | { type: 'section'; fields: Text[] }
  | { type: 'section'; text: Text }
  | { type: 'context'; elements: Text[] }

export interface SlackMessage {
  blocks: Block[]
}

/** The limits for texts. Slack rejects sections of more than 3000 characters, and fields of more than 2000. */
const LONGEST_TEXT = 2900
const LONGEST_FIELD = 1900
const SHOWN_BREADCRUMBS = 5

/** Formats a summary of a report for the developers' chat. */
export function formatSlackMessage(
  report: DiagnosticReport,
  { reportId, expiresAt }: { reportId: string; expiresAt: string },
): SlackMessage {
  const { device, tv, connection, artDiagnostics: art, multiTv, keyFindings, breadcrumbs } = report
  const blocks: Block[] = [
    { type: 'header', text: { type: 'plain_text', text: 'Desktop Diagnostic Report' } },
    fields({
      'User Email': report.userEmail ?? 'Not provided',
      Timestamp: report.reportTimestamp,
      'Report ID': reportId,
      'Expires At': expiresAt,
    }),
    fields({
      Platform: `${device.platform} (${device.arch})`,
      'App Version': device.appVersion,
      'Connection State': connection.currentState,
      'Debugging Mode': report.debugModeEnabled ? 'Enabled' : 'Disabled',
    }),
  ]
  if (tv) {
    blocks.push(
      fields({
        'TV Name': tv.name || 'Unknown',
        'TV IP': tv.ip || 'N/A',
        Model: tv.modelName || 'Unknown',
        Firmware: tv.firmwareVersion || 'Unknown',
      }),
    )
  }
  blocks.push(
    fields({
      'HTTP Reachable': connection.httpConnectivity?.reachable ?? 'N/A',
      WebSocket: connection.websocket?.readyState ?? 'N/A',
      'Current Art': summarizeCurrentArt(art.currentArt),
      'Live Slideshow': art.liveSlideshowStatus
        ? summarizeSlideshowStatus(art.liveSlideshowStatus)
        : art.liveSlideshowStatusError || 'Unavailable',
    }),
  )
  if (keyFindings.length > 0) {
    blocks.push(
      titledList(
        'Key Findings',
        keyFindings.map((finding) => `• ${finding}`),
      ),
    )
  }
  if (multiTv?.label) {
    blocks.push({ type: 'context', elements: [escapedMrkdwn(`🧪 Test build: *${multiTv.label}*`)] })
  }
  if (multiTv) {
    const { tvLines, wallLines, sendLines } = formatMultiTvLines(multiTv)
    blocks.push(
      titledList('All TVs', tvLines),
      titledList('Walls', wallLines),
      titledList('Recent sends', sendLines),
    )
  }
  if (breadcrumbs.length > 0) {
    const newest = breadcrumbs.slice(-SHOWN_BREADCRUMBS)
    const lines = newest.map(
      ({ timestamp, category, message }) =>
        `\`${/T([^.]*)\./.exec(timestamp)?.[1] ?? '?'}\` [${category}] ${message}`,
    )
    blocks.push(titledList('Recent Breadcrumbs', lines))
  }
  return { blocks }
}

export const textSection = (text: string): Block => ({ type: 'section', text: escapedMrkdwn(text) })

const titledList = (title: string, lines: string[]): Block =>
  textSection([`*${title}:*`, ...lines].join('\n'))

const fields = (values: Record<string, unknown>): Block => ({
  type: 'section',
  fields: Object.entries(values).map(([label, value]) =>
    escapedMrkdwn(`*${label}:*\n${String(value)}`, LONGEST_FIELD),
  ),
})

/** Escapes and shortens a text. Unescaped, a TV named "<!channel>" would notify everybody in the chat. */
const escapedMrkdwn = (text: string, longest = LONGEST_TEXT): Text => ({
  type: 'mrkdwn',
  text: text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').slice(0, longest),
})

import type { UpdateInfo } from '../../shared/bridge/updates'
import { hostBridge } from '../bridge'
import { runUpdateRequestOrShowError, failureMessages } from './runUpdateRequestOrShowError'

const question = 'Download the update now? This may take a few minutes depending on your connection.'

export function releaseNotesText(notes: UpdateInfo['releaseNotes']): string {
  if (typeof notes === 'string') return notes.trim()
  if (!Array.isArray(notes)) return ''
  return notes
    .map(({ note }) => note?.trim())
    .filter(Boolean)
    .join('\n')
}

/** Offers an update, and downloads it only if the user agrees. */
export async function downloadUpdateIfConfirmed(
  info: UpdateInfo | null,
): Promise<{ confirmed: false } | { confirmed: true; started: boolean }> {
  const notes = releaseNotesText(info?.releaseNotes)
  const { response } = await hostBridge.dialog.message({
    type: 'info',
    title: 'Update Available',
    message: info?.version ? `Orvella ${info.version} is available` : 'A new update is available',
    detail: notes ? `What's new:\n${notes}\n\n${question}` : question,
    buttons: ['Cancel', 'Download'],
    defaultId: 1,
    cancelId: 0,
    attachToWindow: false,
  })
  if (response !== 1) return { confirmed: false }
  return {
    confirmed: true,
    started: await runUpdateRequestOrShowError(hostBridge.updater.download, failureMessages.download),
  }
}

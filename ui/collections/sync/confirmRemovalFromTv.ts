import type { ClearScope } from '../../../shared/bridge/library'
import { hostBridge } from '../../bridge'

/**
 * Asks the user before a sync removes art from a TV. Returns false if the user cancels. If the sync removes nothing,
 * returns true without asking.
 */
export async function confirmRemovalFromTv(
  scope: ClearScope,
  { tvName, collectionName }: { tvName?: string | null; collectionName?: string | null },
): Promise<boolean> {
  if (scope === 'none') return true
  const tv = tvName || 'your TV'
  const quoted = `"${collectionName || 'this collection'}"`
  const answers = { defaultId: 1, cancelId: 0 }
  return hostBridge.dialog.confirm(
    scope === 'all'
      ? {
          ...answers,
          type: 'warning',
          title: 'Replace All My Photos',
          message: `Delete everything in My Photos on ${tv}?`,
          detail: `${quoted} will replace all of My Photos on ${tv}, including art added by other apps or collections. This cannot be undone.`,
          buttons: ['Cancel', 'Delete & Replace'],
        }
      : {
          ...answers,
          type: 'question',
          title: 'Re-send This Collection',
          message: `Re-send ${quoted} to ${tv}?`,
          detail: `Images this collection uploaded before will be removed from ${tv} and uploaded again. Other art on the TV is not touched.`,
          buttons: ['Cancel', 'Re-send'],
        },
  )
}

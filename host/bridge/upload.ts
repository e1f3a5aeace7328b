import { messageOf } from '../../shared/messageOf'
import { tvNameOf } from '../../shared/tvName'
import type { Host } from '../host'
import { reachTvOrShowDialogAndThrow } from './reachTvOrShowDialogAndThrow'
import { newWakeReason } from '../tv/wakeReason'
import type { Handlers } from './registry'

export const uploadHandlers = (
  host: Pick<Host, 'desktop' | 'multiTvDiagnostics' | 'tvConnections' | 'uploads' | 'windows'>,
): Handlers => ({
  'image.upload': async (context, imagePath, named, artwork = null, { wantedAt, ...options } = {}) => {
    const startedAt = Date.now()
    const { tvConnections, uploads, multiTvDiagnostics } = host
    const tv = tvConnections.savedRecordOrGiven(named)
    const send = { via: 'Send to', tvName: tvNameOf(tv), startedAt } as const
    try {
      const wakeReason = newWakeReason('a person sends a picture', wantedAt)
      // If the TV can't be reached, the request fails before the user has closed the dialog that says so, so that the
      // window can go on with the other pictures of a batch.
      await reachTvOrShowDialogAndThrow(host, context, tv, wakeReason, { failsBeforeDialogCloses: true })
      const result = await uploads.sendUnlessOnTv(imagePath, tv, { artwork, ...options, wakeReason })
      multiTvDiagnostics.recordSend({ ...send, ok: true, duplicate: result.skippedDuplicate })
      return result
    } catch (error) {
      multiTvDiagnostics.recordSend({ ...send, ok: false, error: messageOf(error) })
      throw error
    }
  },
})

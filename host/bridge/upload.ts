import { messageOf } from '../../shared/messageOf'
import type { Host } from '../host'
import { asSavedTv, getTvDisplayName } from '../tv/identity'
import type { Handlers } from './registry'

export const uploadHandlers = ({ settings, uploads, testBuildReporter }: Host): Handlers => ({
  'image.upload': async (_context, imagePath, named, artwork = null) => {
    const startedAt = Date.now()
    const tv = asSavedTv(named, (await settings.getSettings()).tv.selectedTVs)
    const send = { via: 'Send to', tvName: getTvDisplayName(tv), startedAt } as const
    try {
      const result = await uploads.uploadImagePathToTv(imagePath, tv, artwork)
      testBuildReporter.recordSend({ ...send, ok: true, duplicate: result.skippedDuplicate })
      return result
    } catch (error) {
      testBuildReporter.recordSend({ ...send, ok: false, error: messageOf(error) })
      throw error
    }
  },
})

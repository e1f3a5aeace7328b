import type { Artwork } from '../../../shared/artwork'
import type { UploadResult } from '../../../shared/bridge/sending'
import { messageOf } from '../../../shared/messageOf'
import { NOT_CONNECTED } from '../../../shared/notConnected'
import { hostBridge } from '../../bridge'
import { whileConnectedTo, type ConnectingOptions } from '../../tv/ensureTvConnected'
import { getSendTargetStatus } from '../../tv/sendTarget'
import type { WindowTv } from '../../window/savedTvs'
import { withoutTransportPrefix } from '../../window/toUserMessage'

interface Options extends ConnectingOptions {
  /** Called when the TV is there, just before the picture leaves. */
  onTransfer?: () => void
}

/**
 * Sends a finished file to the TV that it was made for, which is connected for it. When somebody takes the connection
 * before the picture has left, it is brought back.
 */
export async function uploadTo(
  tv: WindowTv,
  file: string,
  artwork: Artwork | null,
  { onTransfer, ...connecting }: Options = {},
): Promise<UploadResult> {
  const upload = () => {
    onTransfer?.()
    return hostBridge.image.upload(file, tv, artwork)
  }
  for (;;) {
    try {
      return await whileConnectedTo(tv, upload, connecting)
    } catch (error) {
      if (!(await wasTaken(error, tv))) throw error
    }
  }
}

async function wasTaken(error: unknown, tv: WindowTv): Promise<boolean> {
  if (withoutTransportPrefix(messageOf(error)) !== NOT_CONNECTED) return false
  const { tv: now, status } = await getSendTargetStatus([tv])
  return status?.ip !== now?.ip
}

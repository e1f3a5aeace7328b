import type { HostBridge } from '../shared/bridge'
import { createBridgeClient } from '../shared/bridge/client'
import type { ServedPageValues } from '../shared/bridge/client'
import { PageConnection } from '../shared/bridge/pageConnection'
import type { HostChannel } from '../shared/bridge/pageConnection'

declare global {
  interface Window {
    /** The host writes these values into the page each time it serves the page. */
    hostValues?: ServedPageValues
    hostBridge?: HostBridge
  }
}

/**
 * Carries all requests of the page to the host. Never undefined, because pages without a host, such as those of tests,
 * call `installTestBridge` before they load anything else.
 */
export let hostBridge: HostBridge = window.hostValues
  ? createBridgeClient(new PageConnection(openChannel()), window.hostValues)
  : (undefined as never)
window.hostBridge = hostBridge

/** Sets the fake host of a test or of the page `ui/samples/`: `installTestBridge(createFakeBridge({ … }).bridge)`. */
export function installTestBridge(bridge: HostBridge): void {
  hostBridge = bridge
  window.hostBridge = bridge
}

const STOPPED = 'Orvella has stopped. Start it again to go on.'

function openChannel(): HostChannel {
  const socket = new WebSocket(`ws://${location.host}/bridge${location.search}`)
  socket.binaryType = 'arraybuffer'
  const unsent: (string | Uint8Array)[] = []
  socket.addEventListener('open', () => {
    for (const frame of unsent.splice(0)) socket.send(frame as Uint8Array<ArrayBuffer>)
  })
  return {
    send(frame) {
      if (socket.readyState === WebSocket.CONNECTING) unsent.push(frame)
      else socket.send(frame as Uint8Array<ArrayBuffer>)
    },
    onFrame(listener) {
      socket.addEventListener('message', ({ data }: MessageEvent<string | ArrayBuffer>) =>
        listener(typeof data === 'string' ? data : new Uint8Array(data)),
      )
    },
    onClosed(listener) {
      socket.addEventListener('close', listener)
    },
    askBlocking(text) {
      // Once the host has ended, another program could be using its port and receive the request. So nothing is sent.
      if (socket.readyState > WebSocket.OPEN) throw new Error(STOPPED)
      const request = new XMLHttpRequest()
      request.open('POST', `/ask${location.search}`, false)
      request.send(text)
      if (request.status !== 200) throw new Error(STOPPED)
      return request.responseText
    },
  }
}

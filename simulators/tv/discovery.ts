const TARGET = 'urn:samsung.com:device:RemoteControlReceiver:1'

interface Tv {
  id: string
  ip: string
  behaviour: { device: Record<string, string> }
}

/** Answers a search for Samsung TVs. Sends the answer several times, as real TVs do. */
export function answerDiscoverySearch(tv: Tv, search: string, answer: (data: Buffer) => void) {
  const target = /^ST:\s*(.+?)\s*$/im.exec(search)?.[1]
  if (!search.startsWith('M-SEARCH * HTTP/1.1\r\n') || target !== TARGET) return
  if (tv.behaviour.device.OS !== 'Tizen') return
  const reply = [
    'HTTP/1.1 200 OK',
    'CACHE-CONTROL: max-age=1800',
    'EXT:',
    `LOCATION: http://${tv.ip}:9197/dmr`,
    'SERVER: SHP, UPnP/1.0, Samsung UPnP SDK/1.0',
    `ST: ${TARGET}`,
    `USN: ${tv.id}::${TARGET}`,
    '',
    '',
  ].join('\r\n')
  for (const delay of [0, 20, 60]) setTimeout(() => answer(Buffer.from(reply)), delay).unref()
}

/** A wake-on-LAN packet: six bytes with the value 255, and then the TV's hardware address sixteen times. */
export function wakeOnLanPacket(mac: string) {
  const address = Buffer.from(mac.replaceAll(':', ''), 'hex')
  return Buffer.concat([Buffer.alloc(6, 0xff), ...Array<Buffer>(16).fill(address)])
}

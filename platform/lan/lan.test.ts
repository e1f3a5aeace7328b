/*
 * Checks both implementations of `Lan`: the simulated network against a home from `startHome`, and
 * the real one with loopback UDP and a sample ARP table, so no physical TV is needed. The first
 * test is one sequence whose steps build on each other: the address found at the start is compared
 * again after the IP change, and the socket of the search also sends the wake packet.
 */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { eventually } from '../../script/eventually'
import { startHome } from '../../simulators/home'
import { createRealLan, lineInLinuxArpTable } from './real'
import { connectToSimulatedLan } from './simulated'

const SEARCH =
  'M-SEARCH * HTTP/1.1\r\nHOST: 239.255.255.250:1900\r\nMAN: "ssdp:discover"\r\nMX: 1\r\n' +
  'ST: urn:samsung.com:device:RemoteControlReceiver:1\r\n\r\n'

test('the simulated network reaches the TVs of a simulated home, and nothing else', async () => {
  const home = await startHome({ tvs: [{ pieces: 0 }, { pieces: 0, wakesAfterMs: 0 }] })
  const [first, second] = home.tvs
  const lan = await connectToSimulatedLan(home.address)
  const tv = lan.tcp('192.168.77.21', 8001)
  expect((await fetch(`http://${tv?.host}:${tv?.port}/api/v2/`)).status).toBe(200)
  expect(lan.tcp('192.168.77.99', 8001)).toBeNull()
  // A port that the home doesn't map keeps its number, so 40000 stays 40000 on 127.0.0.1. Only an
  // unknown host gives null.
  expect(lan.tcp('192.168.77.21', 40_000)).toEqual({ host: '127.0.0.1', port: 40_000 })

  const socket = await lan.openUdp({ broadcast: true })
  const answers: string[] = []
  socket.onMessage((data, from) => answers.push(`${from.host} ${Buffer.from(data).toString().slice(0, 15)}`))
  await socket.send(Buffer.from(SEARCH), { host: '239.255.255.250', port: 1900 })
  // The set counts different senders, so a repeated answer from one TV can't stand in for the
  // other TV. The order of the answers doesn't matter either.
  await eventually(() => expect(new Set(answers).size).toBe(2))
  expect(answers).toContain('192.168.77.22 HTTP/1.1 200 OK')

  second?.setPower('standby')
  const [mac = ''] = /(\w\w:){5}\w\w/.exec(await lan.arp('192.168.77.22', 1000)) ?? []
  const address = Buffer.from(mac.replaceAll(':', ''), 'hex')
  // A Wake-on-LAN packet has 6 bytes of 255 and then the MAC address 16 times: 6 + 16 × 6 = 102
  // bytes. If the ARP text had no MAC address, only the first 6 bytes would be sent, and the wait
  // below would fail.
  const packet = Buffer.concat([Buffer.alloc(6, 255), ...Array.from({ length: 16 }, () => address)])
  await socket.send(packet, { host: '192.168.77.255', port: 9 })
  await eventually(() => expect(second?.power).toBe('on'))
  socket.close()

  first?.changeIp('192.168.77.60')
  await eventually(() => expect(lan.tcp('192.168.77.60', 8001)).toEqual(tv))
  expect(lan.tcp('192.168.77.21', 8001)).toBeNull()

  home.stop()
  await eventually(() => expect(lan.tcp('192.168.77.60', 8001)).toBeNull())
  lan.close()
})

test('the real network accepts only plain hosts', () => {
  const { tcp } = createRealLan()
  expect(tcp('192.168.1.40', 8001)).toEqual({ host: '192.168.1.40', port: 8001 })
  expect(tcp('frame-tv.local', 8001)?.host).toBe('frame-tv.local')
  for (const odd of ['192.168.1.40/x', 'a@b', 'tv:80', '', '-n', 'tv?x', 'tv\r\nx'])
    expect(tcp(odd, 8001)).toBeNull()
})

test('on Linux, the MAC address comes from the line of the TV, unless the TV hasn’t answered', () => {
  const table = [
    'IP address       HW type     Flags       HW address            Mask     Device',
    '192.168.1.40     0x1         0x2         a4:30:7a:0b:1c:2d     *        wlan0',
    '192.168.1.4      0x1         0x2         02:00:00:00:00:04     *        wlan0',
    '192.168.1.5      0x1         0x0         00:00:00:00:00:00     *        wlan0',
  ].join('\n')
  expect(lineInLinuxArpTable(table, '192.168.1.4')).toContain('02:00:00:00:00:04')
  for (const ip of ['192.168.1.5', '192.168.1.6']) expect(lineInLinuxArpTable(table, ip)).toBe('')
})

test('UDP packets can be sent to the real network, and answers are received', async () => {
  const other = createSocket('udp4')
  other.on('message', (data, from) => other.send(data, from.port, from.address))
  other.bind(0, '127.0.0.1')
  await once(other, 'listening')

  const socket = await createRealLan().openUdp({ broadcast: false, localAddress: '127.0.0.1' })
  // The listener is added before the packet is sent, so that the echo can't arrive unheard.
  const answer = new Promise((resolve) =>
    socket.onMessage((data, from) => resolve([Buffer.from(data).toString(), from.host])),
  )
  await socket.send(Buffer.from('hello'), { host: '127.0.0.1', port: other.address().port })
  expect(await answer).toEqual(['hello', '127.0.0.1'])
  socket.close()
  other.close()
})

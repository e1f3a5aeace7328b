import { expect, test } from 'vitest'
import { getCandidateSubnets } from './candidateSubnets'

test.each<[string, Record<string, string>, string[]]>([
  [
    'the home network, not that of virtual machines',
    { en0: '192.168.1.37', bridge100: '192.168.2.1' },
    ['en0 192.168.1'],
  ],
  ['each network once, by its likeliest interface', { eth0: '10.0.0.5', en1: '10.0.0.9' }, ['en1 10.0.0']],
  ['no tunnels', { utun0: '10.8.0.2', lo0: '192.168.1.1' }, []],
  [
    'the wired network of an older PC',
    { 'Local Area Connection': '192.168.178.20' },
    ['Local Area Connection 192.168.178'],
  ],
  [
    'private networks only',
    { a: '172.15.0.4', b: '172.16.0.4', c: '172.31.255.1', d: '172.32.0.4', e: '8.8.8.8' },
    ['b 172.16.0', 'c 172.31.255'],
  ],
  [
    'the most likely interfaces first',
    {
      Ethernet: '192.168.5.2',
      tun3: '10.1.1.1',
      'Wi-Fi': '192.168.4.2',
      WLAN0: '192.168.3.2',
      eth1: '192.168.2.2',
    },
    ['Ethernet 192.168.5', 'eth1 192.168.2', 'WLAN0 192.168.3', 'tun3 10.1.1', 'Wi-Fi 192.168.4'],
  ],
])('the networks to search: %s', (_case, interfaces, expected) => {
  const found = getCandidateSubnets(
    Object.entries(interfaces).map(([name, address]) => ({
      name,
      address,
      netmask: '255.255.255.0',
      internal: false,
    })),
  )
  expect(found.map(({ interfaceName, subnet }) => `${interfaceName} ${subnet}`)).toEqual(expected)
})
